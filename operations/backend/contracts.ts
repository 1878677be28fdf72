/*
 * Turns requests about stores, memory and chat sync into contract calls on the adapter groups the
 * caller passes in. Most operations check or fix a payload, make one call and hand on its answer.
 * The sync is the exception: it reads a batch from the device, pushes it to the worker and then
 * acknowledges it, in that order. Status answers are rebuilt row by row, so that only chosen
 * fields get out.
 */
import {
  type Answer,
  contract,
  invalid,
  isAnySet,
  isStableId,
  line,
  type Operation,
  operations,
  passAll,
  passTo,
  wholeNumber,
} from '#operations/backend/frame'
import { adapterOf } from '#operations/kit/adapters'
import { numberFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

/**
 * The tag is joined to the prefix to name what is missing, as in "Worker contract BACKENDS_PROOF".
 * The two vector rows are whole because ordinary cleaning keeps only 500 items of a list.
 */
const passed = passAll('worker', 'Worker contract ', {
  proveBackendConnectionSecretsR14: ['proveBackendConnections', 'BACKENDS_PROOF'],
  reconcilePrimaryStoreAfterRecoveryR14: ['reconcilePrimaryAfterRecovery', 'BACKEND_PRIMARY_RECONCILE'],
  gateFallbackWritesOnProofR14: ['gateFallbackWritesOnProof', 'BACKEND_FALLBACK_PROOF_GATE'],
  storeLongTermMemoryVectorsR14: ['storeLongTermMemoryVectors', 'MEMORY_VECTOR_UPSERT', 'whole'],
  rebuildVectorsFromCanonicalCopiesR14: ['rebuildVectorsFromCanonicalCopies', 'MEMORY_VECTOR_REBUILD', 'whole'],
})

const healthFields = ['slot', 'status', 'latencyMs', 'checkedAt', 'failureClass']

/** Stores are told apart by their place alone; their names stay with the worker. */
async function statusRows(asked: Promise<Answer>, withClass: boolean): Promise<Answer> {
  const answer = await asked
  if (!answer.ok) return answer
  // A list under items wins even when it is empty; backends is read only when items is no list.
  const rows = Array.isArray(answer.items) ? answer.items : listOf(answer.backends)
  const items = rows.slice(0, 8).map((given, index) => {
    const row = recordOf(given)
    // Each row is built anew instead of copied, so a field not named here, such as a store's name,
    // cannot slip through. The slot comes from the position in the answer: the first row is
    // backend-1. A latency of 700,000 is held to 600,000, and a time of 0 becomes null.
    return {
      slot: `backend-${index + 1}`,
      status: statusWord(row.status),
      latencyMs: wholeNumber(row.latencyMs, 0, 0, 600_000),
      checkedAt: numberFrom(row.checkedAt) || null,
      ...(withClass && { failureClass: line(row.failureClass, 100) }),
    }
  })
  return { ok: true, status: 'ready', items }
}

function statusWord(value: unknown): string {
  // Case and outer spaces don't matter: " OK " gives ok, while a word outside the list gives
  // unknown.
  const word = line(value).toLowerCase()
  return ['ok', 'down', 'pending', 'stale', 'verified', 'unverified'].includes(word) ? word : 'unknown'
}

/** One pass over what waits on this device. Only what the store has acknowledged stops waiting. */
const syncIndexedDbLocalFirstR14: Operation = async (given, groups) => {
  const input = recordOf(given)
  const limit = wholeNumber(input.limit, 50, 1, 200)
  const queue = 'IndexedDB local-first pending sync queue'
  // Whole also governs how the answer is copied, so the records come back with their line breaks
  // and full length.
  const batch = await contract(groups, 'localStore', 'readPendingSyncBatch', { limit }, queue, { whole: true })
  if (!batch.ok) return batch
  const records = listOf(batch.records)
  if (records.length === 0) return { ok: true, status: 'in-sync', uploaded: 0, pending: 0 }
  // Prepared before anything is sent: being offline and a failed push both leave the entire batch
  // waiting.
  const waiting = { ok: true, status: 'local-only', uploaded: 0, pending: records.length }
  if (!isOnline(input.online, groups)) return waiting
  const payload = { records, cursor: batch.cursor ?? null }
  const background = 'Worker background chat sync contract'
  const push = await contract(groups, 'worker', 'syncChatRecords', payload, background, { whole: true })
  // A failed push still answers ok, since the records remain on the device; the failure itself
  // stands under sync. Returning here also keeps the queue from being acknowledged.
  if (!push.ok) return { ...waiting, sync: push }
  // Only ids the worker names are acknowledged. Acknowledging the whole batch would drop records
  // that the worker never confirmed.
  const recordIds = listOf(push.acknowledgedIds)
  const adapter = 'IndexedDB sync acknowledgement adapter'
  const sync = await contract(groups, 'localStore', 'acknowledgeSyncedRecords', { recordIds }, adapter)
  // With five records and three ids, uploaded is 3 and pending 2. Both are counted from the
  // worker's answer, whereas ok and status depend on the device saving the acknowledgement. The
  // lower bound of 0 covers an answer with more ids than records.
  return {
    ok: sync.ok,
    status: sync.ok ? 'synced' : 'local-only',
    uploaded: recordIds.length,
    pending: Math.max(0, records.length - recordIds.length),
    acknowledgement: sync.ok ? 'saved' : 'pending',
    sync,
  }
}

function isOnline(told: unknown, groups: unknown): boolean {
  // A flag from the caller settles it without asking the network adapter.
  if (typeof told === 'boolean') return told
  try {
    // The adapter has to answer at once, since a promise would count as true. A missing adapter or
    // a throw means offline.
    return Boolean(adapterOf(recordOf(groups).network, 'isOnline')?.())
  } catch {
    return false
  }
}

export const contracts = operations({
  ...passed,
  recallLongTermMemoryIntoChatR14: passTo(
    'memory',
    'recallLongTermMemoryIntoChat',
    'verified memory adapter: MEMORY_RECALL_R15',
  ),
  probeBackendHealthRoutesR14: (_input, groups) => {
    const requirement = 'Worker health probes for all configured backends'
    const asked = contract(groups, 'worker', 'probeBackendHealthAll', { responseFields: healthFields }, requirement)
    return statusRows(asked, true)
  },
  readBackendGatewayStatusR14: (_input, groups) => {
    const payload = { publicStatusOnly: true, omitBackendNames: true }
    const requirement = 'Worker aggregate /backends status contract'
    return statusRows(contract(groups, 'worker', 'readBackendsStatus', payload, requirement), false)
  },
  persistChatCloudCopyR14: async (given, groups) => {
    const { chat, messages, syncState } = recordOf(given)
    if (!isRecord(chat) || !isStableId(chat.id)) {
      return invalid('chat-required', 'A chat record with a stable id is required.')
    }
    const payload = { chat, messages: listOf(messages), syncState: syncState || { status: 'pending' } }
    const requirement = 'Worker chat/message/sync-state cloud copy contract'
    const answer = await contract(groups, 'worker', 'persistChatCloudCopy', payload, requirement, { whole: true })
    // The two added fields come last, so the worker's answer cannot override them.
    return answer.ok ? { ...answer, cloudCopy: true, credentialBoundary: 'worker-only' } : answer
  },
  syncIndexedDbLocalFirstR14,
  enforceWorkerOnlyServiceRoleR14: async (given, groups) => {
    // Refused before any call, and the payload below is fixed, so nothing from the input is sent
    // on.
    if (isAnySet(recordOf(given), ['serviceRoleKey', 'anonKey', 'key', 'secret'])) {
      return invalid('client-secret-rejected', 'Credential values must never be supplied to this app module.')
    }
    const payload = { operation: 'assert-worker-only', serviceRoleLocation: 'worker-secret-store' }
    const requirement = 'Worker-side service-role boundary contract'
    return contract(groups, 'worker', 'enforceWorkerOnlyServiceRole', payload, requirement)
  },
  buildBackendFallbackOrderR14: (_input, groups) => {
    // The policy is constant and names places, not stores; measuring and choosing are left to the
    // worker.
    const policy = {
      primary: 'store-primary',
      fallbackSlots: ['store-fallback-1', 'store-fallback-2', 'store-fallback-3', 'store-fallback-4'],
      selectByMeasuredHealth: true,
      requireConnectionProof: true,
    }
    const requirement = 'Worker fallback policy and health measurements'
    return contract(groups, 'worker', 'buildBackendFallbackOrder', policy, requirement)
  },
})
