/*
 * Registers two panels in the connections group of the settings, at places 2 and 3, and leaves the
 * import of each screen to its load function.
 */
import { addSettings } from '#kit/settings-table'

addSettings({
  id: 'settings-browser',
  title: 'Browser',
  icon: 'web',
  group: 'connections',
  place: 2,
  words: 'clear cookies sign-ins websites profile pages',
  load: () => import('#browser/settings-screen'),
})

addSettings({
  id: 'settings-credentials',
  row: 'credentialsRow',
  panel: 'credentials',
  title: 'Saved logins & keys',
  icon: 'lock',
  group: 'connections',
  place: 3,
  words: 'password manager vault accounts sign in username websites',
  load: () => import('#browser/logins/screen'),
})
