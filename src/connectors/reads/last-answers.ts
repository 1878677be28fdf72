import { type CallOptions, type ConnectorAnswer, connectorCall, type Parameters } from '#connectors/ask-service'
import { serviceTile112 } from '#connectors/operation-tables'
import { openBox } from '#core/device-database'
import { mayBeTemporary } from '#core/temporary'
import { isRecord } from '#rules/record'

/** What a service has answered, as it was then. It lies on this device alone. */
interface SavedRead {
  /** Who was asked for what, so that the same question finds it again. */
  id: string
  service: string
  result: unknown
  at: number
}

const reads = openBox<SavedRead>('vexora-reads', 'reads')
const most = 50
const longest = 200_000

export interface Reading extends ConnectorAnswer {
  /** When the service has said so, where it can't be reached now. */
  savedAt?: number
}

/** These say that nobody could be asked, and not that there is nothing. */
const isAway = ({ error }: ConnectorAnswer) => !error || ['no_answer', 'provider_failed', 'network'].includes(error)

/** Reads something for the user. Where the service can't be reached, what it said to the same question before. */
export function readOrRecall(
  service: string,
  op: string,
  params: Parameters = {},
  options: CallOptions = {},
): Promise<Reading> {
  const question = [op, Object.entries(params).sort(), options.account ?? '']
  return orRecall(service, question, () => connectorCall(service, op, params, options), options.signal)
}

/** The same for whoever asks in another way. */
export async function orRecall(
  service: string,
  question: readonly unknown[],
  ask: () => Promise<ConnectorAnswer>,
  signal?: AbortSignal | null,
): Promise<Reading> {
  const id = JSON.stringify([service, ...question])
  const leavesNothing = mayBeTemporary()
  const answer = await ask()
  // Nobody waits for it.
  if (answer.ok && !leavesNothing) void keep({ id, service, result: answer.result, at: Date.now() })
  const before = !answer.ok && isAway(answer) && !signal?.aborted && (await reads.get(id))
  return before ? { ok: true, result: before.result, savedAt: before.at } : answer
}

async function keep(read: SavedRead): Promise<void> {
  // A file is saved as such.
  if (isRecord(read.result) && 'base64' in read.result) return
  if ((JSON.stringify(read.result) ?? '').length > longest || !(await reads.put(read))) return
  const oldest = (await reads.all()).sort((one, other) => other.at - one.at).slice(most)
  await Promise.all(oldest.map(({ id }) => reads.remove(id)))
}

/** Nothing of a service stays here that the user has disconnected. */
export async function forgetReads(tile: string): Promise<void> {
  const gone = (await reads.all()).filter(({ service }) => (serviceTile112(service) || service) === tile)
  await Promise.all(gone.map(({ id }) => reads.remove(id)))
}
