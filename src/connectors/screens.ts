import { addSettings } from '#kit/settings-table'

addSettings({
  id: 'settings-credentials',
  row: 'credentialsRow',
  panel: 'credentials',
  title: 'Saved logins & keys',
  icon: 'lock',
  group: 'connections',
  words: 'password passwords vault accounts sign in username websites',
  load: () => import('#connectors/saved-logins'),
})
