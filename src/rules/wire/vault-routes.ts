/** What the vault of a device takes and gives: logins and keys that only the live-view worker reads. */

/**
 * Who asks the live-view worker for something of one device's vault. POST `/vault/token` takes it without the token, and
 * gives `VaultOpened`. Without a valid one, all other routes of the vault answer with 401 and the code "VAULT_PROOF".
 */
export interface VaultProof {
  vaultId: string
  vaultSession?: string
  vaultToken?: string
}
export interface VaultOpened {
  ok: true
  token: string
  expiresAt: number
}

/**
 * POST `/vault/add` keeps the login of a site, in place of an earlier one. `/vault/delete` takes the `host` alone. Both
 * give `{ok: true}`. `/vault/list` takes nothing of its own and gives `LoginsListed`: no route gives a password.
 */
export interface LoginToSave extends VaultProof {
  host: string
  username: string
  password: string
}
export interface LoginsListed {
  ok: true
  entries: { host: string; username: string }[]
}

/** POST `/custom/key/save` of the live-view worker; `/custom/key/delete` takes the proof alone. Both give `{ok: true}`. */
export interface CustomKeyToSave extends VaultProof {
  key: string
}
