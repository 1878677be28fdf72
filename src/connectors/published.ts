import { routeGoogleNative128, saveConnectorDownload128 } from '#connectors/downloads'

/** What can be done in connected services, for callers from outside. */
export {
  VexoraConnectors112,
  VexoraConnectors113,
  VexoraConnectors114,
  VexoraConnectors115,
} from '#connectors/operation-tables'
export { ApiVault125 } from '#connectors/sign-in-scopes'

export const ApiVault128 = { routeGoogleNative128, saveConnectorDownload128 }
