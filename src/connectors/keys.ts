import { connStatus74 } from '#connectors/accounts'
import { announceConnection } from '#connectors/after-sign-in'
import { addKey, type Extras, verifyKey } from '#connectors/ask-service'
import { legsOfTile } from '#connectors/operation-tables'
import { changeConnector, connectorRecord } from '#connectors/records'
import { textOf } from '#rules/text'

type Connector = NonNullable<ReturnType<typeof connectorRecord>>

export interface KeyProof {
  outcome: NonNullable<Connector['keyProof']>
  /** The field that is wanted beside the key. */
  missing: string
}

/** Whether the key that the server now keeps works. Only what the service itself has refused counts as not accepted. */
export async function verifySavedKey152(id: string): Promise<KeyProof> {
  const { valid, probed, reason, missing } = await connStatus74(id)
  if (valid) {
    const isProven = probed ?? !NO_PROBE152.includes(id)
    return { outcome: isProven ? 'verified' : 'unproven', missing: '' }
  }
  if (valid === false && reason === 'token_invalid') return { outcome: 'not-accepted', missing: '' }
  if (valid === false && reason === 'not_configured') return { outcome: 'not-configured', missing }
  return { outcome: 'unproven', missing: '' }
}

/**
 * Gives a key to the server, which alone keeps it, and notes what is known of it then. It begins without writes, also in
 * place of one that had them. The answer says why it wasn't taken.
 */
export async function saveKey(
  id: string,
  key: string,
  extras: Extras | undefined,
  isKept: () => void,
): Promise<{ ok: boolean; error?: string }> {
  const answer = await addKey(id, key, extras)
  if (answer.ok !== true) return answer
  // It has taken the place of a sign-in.
  const signedIn = { email: undefined, name: undefined, scopeLevel: undefined }
  changeConnector(id, {
    ...signedIn,
    ...{ keyFingerprint: answer.fingerprint ?? '', keyClass: 'read', keyProof: 'unproven' },
  })
  isKept()
  const { outcome, missing } = await verifySavedKey152(id)
  const { keyFingerprint, state } = connectorRecord(id) ?? {}
  // It may have been removed meanwhile.
  if (keyFingerprint !== undefined) {
    if (outcome === 'verified' && state !== 'connected') announceConnection(id)
    changeConnector(id, {
      keyProof: outcome,
      keyProofMissing: (outcome !== 'verified' && missing) || undefined,
      state: outcome === 'verified' ? 'connected' : 'disconnected',
    })
  }
  return { ok: true }
}

/** How the line about a key ends. Nothing for one that works. */
export function keyProofNote152(record: Connector | null | undefined, id: string): string {
  const { keyProof, keyProofMissing } = record ?? {}
  if (!keyProof || keyProof === 'verified') return ''
  if (keyProof === 'not-accepted') return ' — key not accepted, check it and try again.'
  if (keyProof === 'not-configured' && keyProofMissing) {
    return ` — add the missing ${keyExtraLabel154(id, keyProofMissing)} to finish setup.`
  }
  return ' — saved, not yet verified.'
}

/** What a field beside a key is called. */
export function keyExtraLabel154(id: string, name: unknown): string {
  const fields = legsOfTile(id).flatMap(({ module, service }) => module.extraFields(service))
  return fields.find((field) => field.name === name)?.label || textOf(name)
}

export interface Candidate {
  /** It may take the place of the old one; "ask" where nobody can tell whether it works. */
  verdict: 'good' | 'ask' | 'bad'
  /** What the user reads about it. */
  line: string
}

/** Tries a new key before the old one goes. */
export async function tryKey(id: string, key: string, extras?: Extras): Promise<Candidate> {
  const answer = await verifyKey(id, key, extras)
  if (answer.ok !== true) {
    return bad("I couldn't reach the service just now — the old key is still in place. Try again in a moment.")
  }
  const { valid, probed, reason, missing } = answer
  if (valid && probed === false) {
    const line = "This key can't be checked before it replaces the old one. Tap Confirm to replace it."
    return { verdict: 'ask', line }
  }
  if (valid) return { verdict: 'good', line: '' }
  if (reason === 'token_invalid') {
    return bad('That key was not accepted — the old key is still in place. Check it and try again.')
  }
  if (reason !== 'not_configured') {
    return bad("I couldn't check that key just now — the old key is still in place. Try again in a moment.")
  }
  const label = keyExtraLabel154(id, missing)
  return bad(
    label
      ? `Add the missing ${label} to finish setup. The old key is still in place.`
      : 'That key needs more setup before it can replace the old one — the old key is still in place.',
  )
}

const bad = (line: string): Candidate => ({ verdict: 'bad', line })

/** Their keys can't be proven: no read of theirs is harmless, or none needs the key. */
const NO_PROBE152: readonly string[] = ['uber', 'ifttt']
