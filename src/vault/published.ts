/** What connected services offer to callers from outside. */
export { ApiVault125 } from '#vault/reads/scopes'

import { routeGoogleNative128, saveConnectorDownload128 } from '#vault/writes/downloads'

export const ApiVault128 = { routeGoogleNative128, saveConnectorDownload128 }
