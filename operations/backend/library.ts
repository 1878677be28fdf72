/*
 * Merges three tables of operations into one object under two export names; later tables win on
 * equal names.
 */
import { contracts } from '#operations/backend/contracts'
import { imagesAndBrowser } from '#operations/backend/images-browser'
import { vaultHistory } from '#operations/backend/vault-history'

export const BackendCoreR14 = { version: '7.0.168-r14-draft', ...contracts, ...imagesAndBrowser, ...vaultHistory }

export { BackendCoreR14 as operations }
