import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'

const countConnected = () =>
  Object.values(state.connectors76).filter((service) => service?.state === 'connected').length

addSettings({
  id: 'connectors',
  row: 'connectorsRow',
  back: 'connectorsBack',
  panel: 'conn',
  title: 'Connectors',
  about: 'Mail, calendars, files and other services',
  icon: 'link',
  group: 'connections',
  place: 2,
  value: () => (countConnected() > 0 ? `${countConnected()} connected` : ''),
  words: 'connect services accounts integrations apps gmail google outlook microsoft github notion dropbox',
  load: () => import('#connectors/screen'),
})

addSettings(
  {
    id: 'connDetail76',
    titleId: 'connDetailTitle',
    bodyId: 'connDetailBody',
    back: 'connDetailBack',
    panel: 'conndetail163',
    under: 'connectors',
    title: 'Connector detail',
    icon: 'link',
    load: () => import('#connectors/detail'),
  },
  {
    id: 'customConn',
    panel: 'customconn163',
    under: 'connectors',
    title: 'Custom Connector',
    icon: 'add',
    load: () => import('#connectors/custom'),
  },
)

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
