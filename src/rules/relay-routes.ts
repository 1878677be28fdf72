/** What the page and its servers say to one another: for each route what it takes, then what it gives. */

export interface Refused {
  ok: false
  /** A sentence for people. */
  error: string
  code?: string
}

/** GET `/model` of the relay: the model that answers by default. */
export interface ConnectedModel {
  ok: true
  /** Where it was set: by whoever runs the server, on the page, or nowhere, so that the usual address is tried. */
  from: 'environment' | 'page' | 'nowhere'
  url: string
  /** Empty: the first that the server offers. */
  name: string
  hasKey: boolean
  /** Whether this page may change it: only on the machine itself, and where the environment says nothing. */
  mayChange: boolean
}

/**
 * POST `/model`: tries the model and keeps it when it answers, which can take `PATIENCE.relay.trial`. The reply is a
 * `ConnectedModel` or a `ModelRefused`. DELETE `/model` forgets it and replies with the `ConnectedModel` of then.
 */
export interface ModelToConnect {
  url: string
  key?: string
  name?: string
}

export interface ModelRefused extends Refused {
  code: 'SET_ELSEWHERE' | 'ADDRESS' | 'KEY' | 'NAME' | 'NO_ANSWER'
  /** The models that the server offers, when the name was wrong. */
  models?: string[]
}

/** Who asks the live-view worker for something of one device's vault. */
export interface VaultProof {
  vaultId: string
  vaultSession?: string
  vaultToken?: string
}

/** POST `/custom/key/save` of the live-view worker; `/custom/key/delete` takes the proof alone. Both give `{ok: true}`. */
export interface CustomKeyToSave extends VaultProof {
  key: string
}
