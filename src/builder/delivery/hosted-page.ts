import { isUsedAsPage } from '#builder/check/programs'
import { type Hosted, hostedPost75, hostedPut75, takeOffline } from '#builder/delivery/hosted-requests'
import { reachOfPage } from '#builder/delivery/page-reach'
import { hostedPages } from '#builder/delivery/single-page'
import type { BuildJob } from '#builder/job/job-record'
import { type BuilderSays, builderSays } from '#builder/says'
import { shareAddress } from '#chats/sharing/shared-link'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { RELAY65 } from '#relay/deployment'
import { state as fleet, getNodeOverride129, loadNodes76, relayBases76 } from '#relay/nodes'
import type { PageCopies } from '#rules/builds/build-shelf'
import { inLines } from '#rules/in-line'
import { cut } from '#rules/text'

/** What has become of putting a build's page online. Also an earlier copy that is still there is named. */
export interface HostedOutcome extends PageCopies {
  status: 'both' | 'worker-only' | 'node-only' | 'none' | 'no-html'
  note:
    | ''
    | 'too-large'
    | 'too-large-both'
    | 'no-node'
    | 'node-failed'
    | 'worker-failed'
    | 'both-failed'
    | 'no-room'
    | 'no-html'
  /** There was a copy before. */
  republished: boolean
  /** Whoever was given the link finds the page there still. */
  sameUrl: boolean
  /** A server has refused to change its copy, so it was given a new one. */
  putFallback: boolean
  /** A file has named its addresses, and nothing was put there from here since. */
  ofFile?: true
}

type HostedPlaces = Pick<HostedOutcome, 'workerUrl' | 'nodeUrl' | 'hostedId' | 'nodeId' | 'nodeBase75'>

/** Where its copies are, as the shelf keeps it. A former page that could not be replaced is still at its address. */
export function placesOf(hosted: HostedPlaces | null, former?: HostedPlaces): HostedPlaces {
  const { workerUrl, nodeUrl, hostedId, nodeId, nodeBase75 } = hosted ?? nothingYet()
  return {
    workerUrl: workerUrl || (hostedId && hostedId === former?.hostedId ? former.workerUrl : null),
    nodeUrl: nodeUrl || (nodeId && nodeId === former?.nodeId ? former.nodeUrl : null),
    hostedId,
    nodeId,
    nodeBase75,
  }
}

export const nothingYet = (): HostedOutcome => ({
  status: 'none',
  workerUrl: null,
  nodeUrl: null,
  hostedId: null,
  nodeId: null,
  nodeBase75: null,
  note: '',
  republished: false,
  sameUrl: false,
  putFallback: false,
})

/** Another server than the relay, so that the page can still be opened while the relay is slow or gone. */
export async function hostedNodeBase75(): Promise<string | null> {
  const live = () => relayBases76().find((base) => base !== RELAY65) ?? null
  const others = fleet.cfg.nodes.filter((node) => node !== RELAY65)
  if (live() || others.length === 0 || getNodeOverride129() === 'worker') return live()
  await loadNodes76(6000)
  return live()
}

/** Two at once would leave a page online that nobody knows of any more. */
const inTurn = inLines()

/** Puts the build's page online, at its former address where that is possible. Never fails: the outcome says what went. */
export function publishHosted75(chat: Chat | null, job: BuildJob): Promise<HostedOutcome> {
  return inTurn(job.jobId20 || chat?.id || '', () => publishNow(chat, job))
}

async function publishNow(chat: Chat | null, job: BuildJob): Promise<HostedOutcome> {
  const outcome = nothingYet()
  const before = job.hosted75 ?? null
  await guard('Putting a page online', () => publish(chat, job, before, outcome), undefined)
  if (before && !outcome.workerUrl && !outcome.nodeUrl) {
    // The former page is still there, and has to be found when it is to go.
    const { hostedId, nodeId, nodeBase75 } = before
    Object.assign(outcome, { hostedId, nodeId, nodeBase75 })
  }
  job.hosted75 = outcome
  return outcome
}

const isTooLarge = (error: string) => error === 'too_large_for_worker'

async function publish(
  chat: Chat | null,
  job: BuildJob,
  before: HostedOutcome | null,
  outcome: HostedOutcome,
): Promise<void> {
  const { html, pages } = hostedPages(job)
  // Without its own server, such a page would only look broken.
  if (!html || !isUsedAsPage(job)) {
    Object.assign(outcome, { status: 'no-html', note: 'no-html' })
    return
  }
  const title = cut(job.projectName || 'project', 200)
  const { reach, barred } = reachOfPage(chat, job, [html, ...Object.values(pages)])
  job.barred = barred
  const page = { name: title, title, html, pages, jobId: job.jobId20 ?? '', reach }
  /** At its former address, else at a new one. */
  const put = async (base: string, formerId: string | null | undefined): Promise<Hosted> => {
    const changed = formerId ? await hostedPut75(base, formerId, page) : null
    if (changed?.ok === false) outcome.putFallback = true
    return changed?.ok ? changed : hostedPost75(base, page)
  }
  const worker = await put(RELAY65, before?.hostedId)
  if (worker.ok) Object.assign(outcome, { workerUrl: worker.url, hostedId: worker.id })
  const node = await hostedNodeBase75()
  const copy: Hosted = node
    ? await put(node, before?.nodeBase75 === node ? before.nodeId : null)
    : { ok: false, error: 'no-live-node' }
  if (copy.ok) Object.assign(outcome, { nodeUrl: copy.url, nodeId: copy.id, nodeBase75: node })
  outcome.status = worker.ok ? (copy.ok ? 'both' : 'worker-only') : copy.ok ? 'node-only' : 'none'
  outcome.note = noteOf(outcome.status, worker.ok ? '' : worker.error, copy.ok ? '' : copy.error)
  if (before && outcome.status !== 'none') await dropFormer(before, outcome)
}

function noteOf(status: HostedOutcome['status'], worker: string, node: string): HostedOutcome['note'] {
  if (isTooLarge(worker) && isTooLarge(node)) return 'too-large-both'
  if (isTooLarge(worker) && status === 'node-only') return 'too-large'
  if (status === 'worker-only') return node === 'no-live-node' ? 'no-node' : 'node-failed'
  if (status === 'node-only') return 'worker-failed'
  if (status === 'none') return [worker, node].includes('no_room') ? 'no-room' : 'both-failed'
  return ''
}

/** Nobody should find the former page any more, once there is a new one. */
async function dropFormer(before: HostedOutcome, outcome: HostedOutcome): Promise<void> {
  const { hostedId, nodeId, nodeBase75, workerUrl, nodeUrl } = before
  outcome.republished = Boolean(hostedId || nodeId)
  // People pass on the first of the two links.
  outcome.sameUrl = hostedId ? hostedId === outcome.hostedId : nodeId === outcome.nodeId
  if (hostedId && hostedId !== outcome.hostedId) {
    await takeOffline({ kind: 'page', base: RELAY65, id: hostedId, url: workerUrl ?? '' })
  }
  if (nodeId && nodeBase75 && nodeId !== outcome.nodeId) {
    await takeOffline({ kind: 'page', base: nodeBase75, id: nodeId, url: nodeUrl ?? '' })
  }
}

/** The former link of a page leads nowhere any more, and others may have it. */
export const hasMoved = (outcome?: HostedOutcome | null): boolean => outcome?.republished === true && !outcome.sameUrl

/** The former version is still online, since nothing new could be put there. */
export const isLeftBehind = (outcome?: HostedOutcome | null): boolean =>
  outcome?.status === 'none' && Boolean(outcome.hostedId || outcome.nodeId)

/** What there is to say of the copies of a page, beside the one link that everybody gets. */
export function hostedLines75(
  outcome: HostedOutcome | null | undefined,
  words: BuilderSays = builderSays(null),
): string[] {
  const { status, note = '', nodeUrl, hostedId, nodeId } = outcome ?? {}
  if (status === 'both') return [words('result.copy', { address: nodeUrl ?? '' })]
  if (status !== 'none' || hostedId || nodeId) return []
  return [words(`result.nowhere.${whyNowhere[note] ?? 'usual'}`)]
}

const whyNowhere: Partial<Record<HostedOutcome['note'], 'tooLarge' | 'noRoom'>> = {
  'too-large-both': 'tooLarge',
  'no-room': 'noRoom',
}

export interface TornDown {
  ok: true
  deleted: { worker: boolean; node: boolean; share: string[] }
  /** Addresses that others can still open. They are tried again until they are gone. */
  waiting: string[]
}

/** What a teardown needs to know of a build whose job is gone. */
export type HostedJob = Pick<BuildJob, 'jobId20'> & {
  hosted75?: (Pick<HostedOutcome, 'hostedId' | 'nodeId' | 'nodeBase75'> & Partial<HostedOutcome>) | null
}

/** Takes a build's page off the web, and with `revokeShare` also what was shared of its chat. */
export function teardownHosted116(
  chat: Chat | null,
  job: HostedJob,
  { revokeShare = false }: { revokeShare?: boolean } = {},
): Promise<TornDown> {
  return inTurn(job.jobId20 || chat?.id || '', () => tearDown(chat, job, revokeShare))
}

async function tearDown(chat: Chat | null, job: HostedJob, revokeShare: boolean): Promise<TornDown> {
  const deleted: TornDown['deleted'] = { worker: false, node: false, share: [] }
  const waiting: string[] = []
  const shelf = state.jobShelf20.find(({ id }) => id && id === job.jobId20)
  const { hostedId, nodeId, nodeBase75, workerUrl, nodeUrl } = { ...shelf, ...job.hosted75 }
  const remove = async (kind: 'page' | 'share', base: string, id: string, url: string) => {
    const isGone = await takeOffline({ kind, base, id, url })
    if (!isGone) waiting.push(url)
    return isGone
  }
  if (hostedId) deleted.worker = await remove('page', RELAY65, hostedId, workerUrl || `${RELAY65}/pages/${hostedId}`)
  if (nodeId && nodeBase75) {
    deleted.node = await remove('page', nodeBase75, nodeId, nodeUrl || `${nodeBase75}/pages/${nodeId}`)
  }
  if (revokeShare && chat) {
    for (const { id, url } of chat.shareLinks76 ?? []) {
      if (await remove('share', RELAY65, id, url || shareAddress(id))) deleted.share.push(id)
    }
    Object.assign(chat, { shareLinks76: [], sharedLink76: null })
  }
  job.hosted75 = null
  if (shelf) Object.assign(shelf, { workerUrl: null, nodeUrl: null, hostedId: null, nodeId: null })
  save()
  return { ok: true, deleted, waiting }
}
