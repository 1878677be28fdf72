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
  /** Two devices have left the same pairing code, and others rest until it is known which of them is a stranger's. */
  isDisputed?: true
}

/** POST `/custom/key/save` of the live-view worker; `/custom/key/delete` takes the proof alone. Both give `{ok: true}`. */
export interface CustomKeyToSave extends VaultProof {
  key: string
}

/** What a model has answered that is asked with a key of the user's own. */
export interface OwnModelAnswer {
  ok: true
  text: string
  usage?: { prompt_tokens: number; completion_tokens: number; total_tokens: number }
}

/** What each route of the vault gives. `LiveViewAnswers` has the others. */
export interface VaultAnswers {
  /** `proof` is false where a worker has nothing to prove it with. Ours always has. */
  '/vault/token': { ok: true; proof?: false } & Partial<VaultOpened>
  '/vault/list': LoginsListed
  '/vault/add': { ok: true }
  '/vault/delete': { ok: true }
  '/vault/model/save': { ok: true }
  /** `code`: why not. */
  '/vault/model/verify': { ok: true; verified: boolean; code?: string }
  /** `deleted` is false when there was nothing. */
  '/vault/model/delete': { ok: true; deleted: boolean }
  '/vault/model/list': { ok: true; models: { ref: string; displayName: string; modelId: string; service: string }[] }
  '/vault/chat': OwnModelAnswer
  '/custom/key/save': { ok: true }
  '/custom/key/delete': { ok: true }
  '/custom/chat': { ok: true; text: string }
}
