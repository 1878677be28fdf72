/*
 * Registers the list of connectors and, under it, two deeper screens in the settings table. The
 * code of each screen is behind a dynamic import in `load`, so registering them here doesn't fetch
 * it. What the list's row shows is counted from the shared state whenever `value` is called.
 */
import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'
import { appNames } from '#rules/app-names'

/**
 * The `?.` passes over an id whose record is missing.
 */
const countConnected = () =>
  Object.values(state.connectors76).filter((service) => service?.state === 'connected').length

addSettings({
  id: 'connectors',
  row: 'connectorsRow',
  back: 'connectorsBack',
  panel: 'conn',
  title: appNames.services,
  about: 'Mail, calendars, files and other services',
  icon: 'link',
  group: 'connections',
  place: 1,
  // With none connected the row stays blank instead of saying “0 connected”.
  value: () => (countConnected() > 0 ? `${countConnected()} connected` : ''),
  words:
    'permissions connect connectors services accounts integrations apps gmail google outlook microsoft github notion dropbox',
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
    title: 'Service',
    icon: 'link',
    load: () => import('#connectors/service-screen'),
  },
  {
    id: 'customConn',
    panel: 'customconn163',
    under: 'connectors',
    title: 'Your own service',
    about: 'An MCP server that you run or know',
    icon: 'add',
    load: () => import('#connectors/own-servers'),
  },
)
