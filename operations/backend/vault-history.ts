/*
 * Serves the vault operations by turning unknown input into a small payload for a named adapter.
 * Most operations come from the table given to passAll; the others check their input first and
 * then go through toVault, which hands their payload to contract under the group 'vault'. The two
 * history views share one helper that removes secret fields before anything else reads an item.
 * The no-op guard and the error-code mapping call no adapter and answer from their input alone.
 * Nothing is kept between calls.
 */
import {
  asSent,
  auditRow,
  canonical,
  clean,
  contract,
  hashOf,
  invalid,
  isAnySet,
  isStableId,
  line,
  type Operation,
  operations,
  passAll,
} from '#operations/backend/frame'
import { copier } from '#operations/kit/copy'
import { numberFrom, textFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

/**
 * The result is spread into vaultHistory before the operations written out below, so an operation
 * there with the same name would replace the one from this table.
 */
const passed = passAll('vault', 'verified vault adapter: ', {
  recordDeniedVaultSignInR14: ['recordDeniedSignIn', 'VAULT_AUDIT_DENIED_SIGNIN'],
  exportVaultAuditPortableBlobR14: ['exportAuditPortableBlob', 'VAULT_AUDIT_EXPORT', 'whole'],
  auditVaultMutationsR14: ['auditVaultMutation', 'VAULT_AUDIT_MUTATIONS'],
  stampVaultEpochAndRootR14: ['stampVaultEpochAndRoot', 'VAULT_EPOCH_ROOT'],
  pollVaultChangesR14: ['pollVaultChanges', 'VAULT_CHANGE_POLL'],
  buildSignedVaultAbsenceAttestationR14: ['buildSignedAbsenceAttestation', 'VAULT_ABSENCE_ATTESTATION', 'whole'],
  buildVaultEntryUsageFreshnessR14: ['buildEntryUsageFreshness', 'VAULT_ENTRY_FRESHNESS'],
  pageVaultApiAuditR14: ['pageApiAudit', 'VAULT_API_AUDIT_PAGE'],
  attachVaultCorrelationIdR14: ['attachCorrelationId', 'VAULT_API_AUDIT_CORRELATION'],
  stampVaultApiAuditEpochR14: ['stampApiAuditEpoch', 'VAULT_API_AUDIT_EPOCH'],
  filterVaultApiAuditR14: ['filterApiAudit', 'VAULT_API_AUDIT_FILTER'],
  recordDeclinedVaultApiOperationR14: ['recordDeclinedApiOperation', 'VAULT_API_AUDIT_DECLINED'],
  verifyVaultApiAuditClientSideR14: ['verifyApiAuditClientSide', 'VAULT_API_AUDIT_VERIFY', 'whole'],
  exportVaultApiAuditBlobR14: ['exportApiAuditBlob', 'VAULT_API_AUDIT_EXPORT', 'whole'],
  surfaceStaleVaultLoginsR14: ['surfaceStaleLogins', 'VAULT_STALE_LOGINS'],
  verifyVaultListAgainstEpochRootR14: ['verifyVaultListAgainstEpochRoot', 'VAULT_LIST_EPOCH_VERIFY', 'whole'],
  runIndependentVaultAuditR14: ['runIndependentVaultAudit', 'VAULT_INDEPENDENT_AUDITOR'],
  detectVaultRootRollbackR14: ['detectVaultRootRollback', 'VAULT_ROOT_ROLLBACK'],
  verifySignedVaultListResponseR14: ['verifySignedVaultListResponse', 'VAULT_LIST_SIGNATURE', 'whole'],
  lookupVaultEntryBySingleLabelR14: ['lookupEntryBySingleLabel', 'VAULT_SINGLE_LABEL_LOOKUP'],
  appendVaultActivityHashChainR14: ['appendActivityHashChain', 'VAULT_ACTIVITY_HASH_CHAIN'],
  addVaultActivityOverflowTombstone100R14: ['addActivityOverflowTombstone100', 'VAULT_ACTIVITY_CAP100_TOMBSTONE'],
  getVaultVerificationTestVectorsR14: ['getVerificationTestVectors', 'VAULT_VERIFICATION_TEST_VECTORS'],
  runTerminalVaultAuditCommandR14: ['runTerminalAuditCommand', 'VAULT_TERMINAL_AUDIT'],
  verifyVaultDeleteReadbackR14: ['verifyDeleteReadback', 'VAULT_DELETE_READBACK'],
})

const toVault = (groups: unknown, name: string, payload: object, requirement: string) =>
  contract(groups, 'vault', name, payload, requirement)

/**
 * Does not judge the reference; that is left to the callers. Key rotation refuses an empty one,
 * the fingerprint request asks isStableId, and the history views pass on whatever comes out.
 */
const entryRef = (input: unknown): string => line(recordOf(input).vaultEntryRef, 180)

/** Each row is bound to the one before it, so that nobody can take one out unseen. */
const appendVaultAuditHashChainR14: Operation = async (given, groups) => {
  const input = recordOf(given)
  const previousHash = line(input.priorHash, 128)
  // A SHA-256 in hex has 64 digits. An empty prior hash is refused too, so even the first row of a
  // chain needs a root to start from. Both cases of the letters pass, and the case is not changed
  // here before hashing.
  if (!isRecord(input.row) || !/^[\da-f]{64}$/i.test(previousHash)) {
    return invalid('audit-chain-input', 'A secret-free audit row and prior SHA-256 root are required.')
  }
  // The row that comes back from asSent is both hashed and sent. Were the hash taken from another
  // form of it, nobody could work out rowHash again from the row that the adapter got.
  const { row } = asSent({ row: auditRow(input.row) })
  // The previous hash goes into the new one, so a change to an earlier row would change the hash
  // of each row after it. canonical gives the row as text, and without a fixed form the same row
  // could hash differently.
  const hash = await hashOf(`${previousHash}\n${canonical(row)}`, recordOf(groups).crypto)
  if (!hash.ok) return hash
  const link = { row, previousHash, rowHash: hash.hex }
  return toVault(groups, 'appendAuditHashChain', link, 'existing Worker vault audit store/hash-chain adapter')
}

/** Beside what no answer tells: the fields in which an entry of the vault holds its secret. */
const withoutValues = copier({
  levels: 8,
  items: 1000,
  fields: 300,
  // Texts stay as they are, because here the name of a field decides. The pattern below covers the
  // whole name in either case: 'Key' is matched by it, 'keyId' is not.
  text: (text) => text,
  isSecret: (name) => /^(?:value|key)$/i.test(name),
})

/** What an entry once was, and never what it kept secret. */
async function history(
  groups: unknown,
  input: unknown,
  [name, requirement, field]: readonly [string, string, string],
  read: (value: unknown) => Record<string, unknown>,
) {
  // A refusal from the adapter goes back unchanged, so the caller sees its own status and reason.
  const answer = await toVault(groups, name, { vaultEntryRef: entryRef(input) }, requirement)
  if (!answer.ok) return answer
  // The secrets go first and only then does read shape the item, so no read function can let one
  // through. The answer is built anew with a single list: whatever else the adapter said is
  // dropped.
  const items = listOf(answer[field]).map((item) => read(withoutValues(item).value))
  return { ok: true, status: 'ready', [field]: items }
}

/**
 * Only these fields count when a save is compared. A new descriptive field must be added here, or
 * a save that changes nothing else is answered as NO_OP.
 */
const metadata = ['label', 'host', 'username', 'service', 'displayName', 'loginType']

/**
 * Both lists together are the codes that are handed on by name; only those in the second are worth
 * another try.
 */
const lasting = ['NOT_FOUND', 'DENIED', 'EXPIRED', 'INVALID_PROOF', 'ROLLBACK', 'SIGNATURE_INVALID', 'CONFLICT']
const passing = ['RATE_LIMITED', 'UNAVAILABLE']

export const vaultHistory = operations({
  ...passed,
  appendVaultAuditHashChainR14,
  addVaultAuditOverflowTombstone50R14: async (given, groups) => {
    const input = recordOf(given)
    const droppedCount = numberFrom(input.droppedCount)
    // isInteger refuses NaN, infinity and fractions, and the second test refuses 0 and less, so a
    // tombstone stands for at least one dropped row.
    if (!Number.isInteger(droppedCount) || droppedCount < 1) {
      return invalid('dropped-count-required', 'A positive dropped-row count is required.')
    }
    // A missing time becomes null and does not stop the tombstone. timeOf is declared at the end
    // of the file, which works because this body runs only when the operation is called.
    const [firstDroppedAt, lastDroppedAt] = [input.firstDroppedAt, input.lastDroppedAt].map(timeOf)
    const payload = { cap: 50, droppedCount, firstDroppedAt, lastDroppedAt }
    const requirement = 'existing vault audit store with cap-50 tombstone support'
    return toVault(groups, 'addAuditOverflowTombstone50', payload, requirement)
  },
  blindVaultAuditHostR14: async (given, groups) => {
    const host = line(recordOf(given).host, 300).toLowerCase()
    if (!host || /[\s/@]/.test(host)) return invalid('host-required', 'Provide a normalised host.')
    // Nothing is blinded here: the plain host goes to the adapter, and the two flags tell it to
    // blind the host there and not to keep it.
    const payload = { host, blindOnWorker: true, persistPlainHost: false }
    return toVault(groups, 'blindAuditHost', payload, 'Worker-held audit HMAC/blinding adapter')
  },
  blindVaultApiAuditTargetR14: async (given, groups) => {
    // Unlike a host, an identifier keeps its letters as given, since two that differ only in case
    // may name different targets.
    const targetId = line(recordOf(given).targetId, 300)
    if (!targetId) return invalid('target-required', 'A target identifier is required.')
    const payload = { targetId, blindOnWorker: true, persistPlainTarget: false }
    return toVault(groups, 'blindApiAuditTarget', payload, 'Worker-held API-audit target blinding adapter')
  },
  buildVaultEntryVersionHistoryR14: (input, groups) => {
    const requirement = 'existing vault entry version-history adapter'
    return history(groups, input, ['buildEntryVersionHistory', requirement, 'versions'], auditRow)
  },
  buildVaultEntryHistoryViewR14: (input, groups) => {
    const requirement = 'existing vault entry version/history store'
    // Shows more than the version history does: the whole cleaned item, not an audit row.
    return history(groups, input, ['buildEntryHistoryView', requirement, 'items'], (item) => recordOf(clean(item)))
  },
  recordVaultKeyRotationContinuityR14: async (given, groups) => {
    const input = recordOf(given)
    const vaultEntryRef = entryRef(input)
    // Key material makes the whole request fail instead of being dropped quietly, so the caller
    // learns that it should not have sent it.
    if (!vaultEntryRef || isAnySet(input, ['oldKey', 'newKey', 'secret'])) {
      const detail = 'Supply an entry reference and fingerprints only; never supply key values.'
      return invalid('fingerprints-only', detail)
    }
    const payload = {
      vaultEntryRef,
      oldFingerprint: line(input.oldFingerprint, 160),
      newFingerprint: line(input.newFingerprint, 160),
      epoch: timeOf(input.epoch),
      requiresItem81RotationRecord: true,
    }
    const requirement = 'verified item-81 rotate/revoke continuity record seam'
    return toVault(groups, 'recordKeyRotationContinuity', payload, requirement)
  },
  requestSavedCustomModelKeyFingerprintR14: async (given, groups) => {
    const vaultEntryRef = entryRef(given)
    if (!isStableId(vaultEntryRef) || isAnySet(recordOf(given), ['key', 'secret', 'token'])) {
      const detail = 'Supply only the saved vault entry reference; never pass key material.'
      return invalid('saved-entry-reference-only', detail)
    }
    const payload = { vaultEntryRef, fingerprintOnly: true, discloseKey: false }
    const requirement = 'Worker-side fingerprint of an already-saved custom-model key'
    return toVault(groups, 'requestSavedCustomModelKeyFingerprint', payload, requirement)
  },
  guardNoopVaultSaveR14: async (given) => {
    const { before, after } = recordOf(given)
    if (!isRecord(before) || !isRecord(after)) {
      return invalid('vault-entry-pair-required', 'Provide the current and proposed non-secret entry metadata.')
    }
    // Both sides go through textFrom, so values that it turns into the same text count as
    // unchanged.
    const isSame = metadata.every((name) => textFrom(before[name]) === textFrom(after[name]))
    // An unchanged save has ok set to false, so a caller that looks only at ok does not write it.
    return isSame
      ? { ok: false, status: 'NO_OP', code: 'VAULT_SAVE_UNCHANGED', changed: false }
      : { ok: true, status: 'changed', changed: true }
  },
  mapSavedLoginVaultErrorCodeR14: async (given) => {
    const code = line(recordOf(given).code, 80).toUpperCase()
    if (!code) return invalid('error-code-required', 'A typed vault error code is required.')
    const isKnown = [...lasting, ...passing].includes(code)
    // 'rate_limited' was put in upper case above and comes back as RATE_LIMITED with retryable
    // true. A code in neither list, such as 'TIMEOUT', comes back as VAULT_ERROR with retryable
    // false.
    return { ok: true, status: 'ready', code: isKnown ? code : 'VAULT_ERROR', retryable: passing.includes(code) }
  },
})

/** Neither 0 nor a text is a time. */
const timeOf = (value: unknown): number | null => numberFrom(value) || null
