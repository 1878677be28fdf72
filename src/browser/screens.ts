import { addSettings } from '#kit/settings-table'

addSettings({
  id: 'settings-browser',
  title: 'Browser',
  icon: 'web',
  group: 'connections',
  place: 2,
  words: 'cookies sign-ins websites profile pages',
  load: () => import('#browser/settings-screen'),
})
