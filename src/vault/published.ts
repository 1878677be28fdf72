/** What connected services offer to callers from outside. */
export { ApiVault125 } from '#vault/reads/scopes'
