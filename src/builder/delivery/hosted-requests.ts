/*
 * Puts a built page online on a node, replaces, renames or deletes it there, and keeps trying to
 * take down what couldn't be removed. The requests to the node all go through `ask`, which turns a
 * failed call into null, so callers read a result instead of catching errors. What `takeOffline`
 * fails to remove goes into the `stillOnline` list, which `takeRestOffline` works through again.
 */
import { takeBackShare } from '#chats/sharing/take-back-share'
import { deviceList } from '#core/device-list'
import { isRecord } from '#core/readers'
import { hostedHeaders75 } from '#relay/device-secret'
import { nodeBase76 } from '#relay/nodes'
import { ownServer } from '#relay/pages-here'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { PageToHost } from '#rules/wire/relay-routes'

export type Hosted = { ok: true; id: string; url: string } | { ok: false; status?: number; error: string }

/** A large page goes up slowly, and everything else is a word. */
const patience = { page: 30_000, word: 15_000 }

interface Answer {
  status: number
  isOk: boolean
  said: Record<string, unknown>
}

/** Null when nothing has answered. */
async function ask(
  [base, ...steps]: [base: string, ...steps: string[]],
  method: string,
  body: object | null,
  ms: number,
): Promise<Answer | null> {
  // Stops before the headers are made, so nothing is sent to a base that `ownServer` doesn't know.
  // Callers see the same null as for a lost connection.
  if (ownServer(base) === undefined) return null
  try {
    const address = [`${nodeBase76(base)}/api/hosted-builds`, ...steps.map(encodeURIComponent)].join('/')
    const answer = await fetch(address, {
      method,
      headers: hostedHeaders75(),
      signal: AbortSignal.timeout(ms),
      ...(body && { body: JSON.stringify(body) }),
    })
    // A body that isn't JSON mustn't cost the status: a 502 with an HTML page still comes back as
    // an answer, which `hostedIn` turns into "http-502".
    const said: unknown = await answer.json().catch(() => null)
    return { status: answer.status, isOk: answer.ok, said: recordOf(said) }
  } catch {
    // A timeout lands here too, since the signal makes `fetch` reject.
    return null
  }
}

export async function hostedPost75(base: string, page: PageToHost): Promise<Hosted> {
  return hostedIn(await ask([base], 'POST', page, patience.page), '')
}

/** The page keeps its address. */
export async function hostedPut75(base: string, id: string, page: PageToHost): Promise<Hosted> {
  return hostedIn(await ask([base, id], 'PUT', page, patience.page), id)
}

function hostedIn(answer: Answer | null, id: string): Hosted {
  if (!answer) return { ok: false, error: 'network' }
  const { status, isOk, said } = answer
  const url = textOf(said.url)
  // Success needs all three: a good status, `ok` in the body and an address. The id passed in
  // stands in when the answer names none, as after a PUT; a POST has only '' to fall back on.
  if (isOk && said.ok === true && url) return { ok: true, id: textOf(said.id) || id, url }
  return { ok: false, status, error: textOf(said.error) || `http-${status}` }
}

/** True also when it was gone already. */
export async function hostedDelete75(base: string, id: string): Promise<boolean> {
  const answer = await ask([base, id], 'DELETE', null, patience.word)
  // No answer at all gives false, so the page counts as still online.
  return answer?.status === 404 || (answer?.isOk === true && answer.said.ok === true)
}

export async function hostedRename75(base: string, id: string, name: string): Promise<boolean> {
  const answer = await ask([base, id, 'rename'], 'POST', { name }, patience.word)
  return answer?.isOk === true && answer.said.ok === true
}

/** What others can still read although the user wants it gone. */
interface StillOnline {
  id: string
  kind: 'page' | 'share'
  base: string
  /** As the user knows it. */
  url: string
  since: number
}

const stillOnline = deviceList<StillOnline>('vexora-still-online:', readEntry, (one, other) => one.since - other.since)

function readEntry(value: unknown): StillOnline | null {
  if (!isRecord(value) || !textOf(value.id)) return null
  const { id, kind, base, url, since } = value
  return {
    id: textOf(id),
    kind: kind === 'share' ? 'share' : 'page',
    base: textOf(base),
    url: textOf(url),
    since: Number(since) || 0,
  }
}

const remove = ({ kind, base, id }: Omit<StillOnline, 'since'>) =>
  kind === 'share' ? takeBackShare(id) : hostedDelete75(base, id)

/** False while it can still be read. It is then tried again until it is gone. */
export async function takeOffline(entry: Omit<StillOnline, 'since'>): Promise<boolean> {
  const isGone = await remove(entry)
  if (isGone) stillOnline.remove(entry.id)
  else stillOnline.put({ ...entry, since: Date.now() })
  return isGone
}

/** Called every minute while the app is open. */
export async function takeRestOffline(): Promise<void> {
  // One after the other. An entry that fails again stays as it is, with its old `since`, for the
  // next round.
  for (const entry of stillOnline.all()) if (await remove(entry)) stillOnline.remove(entry.id)
}
