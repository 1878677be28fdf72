/*
 * Joins three groups of operations under one object; where names clash, the later group wins.
 */
import { contracts } from '#capability/backend/contracts'
import { imagesAndBrowser } from '#capability/backend/images-browser'
import { vaultHistory } from '#capability/backend/vault-history'

export const BackendCoreR14 = { version: '7.0.168-r14-draft', ...contracts, ...imagesAndBrowser, ...vaultHistory }

export { BackendCoreR14 as operations }
