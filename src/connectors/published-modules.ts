import { routeGoogleNative128, saveConnectorDownload128 } from '#connectors/downloads'

/** What callers from outside look up among the modules of `Vexora`. */
export { ApiVault125 } from '#connectors/sign-in-scopes'

export const ApiVault128 = { routeGoogleNative128, saveConnectorDownload128 }
