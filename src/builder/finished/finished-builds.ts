import { transitionConversationState20 } from '#builder/conversation'
import { handedOver } from '#builder/delivery/finish'
import {
  type HostedOutcome,
  nothingYet,
  placesOf,
  publishHosted75,
  teardownHosted116,
} from '#builder/delivery/hosted-page'
import { hostedRename75 } from '#builder/delivery/hosted-requests'
import { ledTo } from '#builder/delivery/message'
import { chatOf, chatsWith, jobOf } from '#builder/finished/same-app'
import type { BuildJob } from '#builder/job/job-record'
import { newJobId20 } from '#builder/job/job-status'
import { isBuilding } from '#builder/job/lock'
import { hasProject } from '#builder/plan/requirements'
import { buildStop } from '#builder/run-build'
import { holdsOthersWords } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { RELAY65 } from '#relay/deployment'
import type { ShelfRecord } from '#rules/builds/build-shelf'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { fileNameOf } from '#rules/builds/names'
import { cut } from '#rules/text'

/** What was built, long after the build: each record has its files in a chat, or beside its name. */

/** The build as it was handed over, with its files. Null when nothing of it is left on this device. */
export async function filesOf(record: ShelfRecord): Promise<BuildJob | null> {
  const live = chatOf(record.id)
  const chat = live ? await wholeChat(live.id) : undefined
  const home = record.chatId ? await wholeChat(record.chatId) : undefined
  const delivered = home?.messages.findLast(({ buildJobId20 }) => buildJobId20 === record.id)?.delivered
  // One that was undone is empty there, and a chat that has gone on to another app may have had a newer version.
  const isNewest = (chat?.buildJob?.finishedAt ?? 0) >= (delivered?.at ?? 0)
  if (chat?.buildJob && hasProject(chat) && isNewest) return structuredClone(chat.buildJob)
  const { fileBodies, binaryFiles116, at } = record
  const kept =
    delivered ?? (fileBodies && { files: fileBodies, binary: binaryFiles116 as BuildJob['binaryFiles116'], at })
  if (!kept) return null
  return {
    ...jobOf(record.id ?? newJobId20(), record.name, { ...kept, at }),
    keptOffline: record.keptOffline,
    mayReach: record.mayReach,
    ...((record.hostedId || record.nodeId) && { hosted75: { ...nothingYet(), ...placesOf(record) } }),
  }
}

export type TakenUp = 'running' | 'gone' | { files: number; handed: Partial<Message> }

/** Makes it the build of a chat, so that it can be tried, changed and handed over there as on its first day. */
export async function takeUp(record: ShelfRecord, chat: Chat): Promise<TakenUp> {
  if (isBuilding(chat) || isInFlightJobStatus1(chat.buildJob?.status)) return 'running'
  const job = await filesOf(record)
  if (!job) return 'gone'
  const home = state.chats[record.chatId ?? '']
  // A page that was read for it may stand in its files, and a file may have brought them without a chat.
  if (!home || [home, ...chatsWith(record.id)].some(holdsOthersWords)) chat.othersRead = true
  chat.buildJob = job
  chat.build = true
  // Nobody has asked for the hold that a chat is born with.
  if (!chat.holdUntil20) transitionConversationState20(chat, { holdBuilds: false })
  save(chat)
  const handed = await handedOver(job, record.zipName || `${record.name}.zip`)
  return { files: Object.keys(job.files ?? {}).length, handed }
}

export const longestName = 200

/** False when the page online still has its old name. */
export async function renameBuild(record: ShelfRecord, wanted: string): Promise<boolean> {
  const name = cut(wanted.trim(), longestName)
  const chat = chatOf(record.id)
  if (chat && chat.title === record.name) chat.title = name
  record.name = name
  record.zipName = `${fileNameOf(name) || 'app'}.zip`
  if (chat) chat.buildZipName = record.zipName
  for (const job of jobsOf(record.id)) if (job.projectName) job.projectName = name
  save()
  const { hostedId, nodeId, nodeBase75 } = record
  const renamed = await Promise.all([
    hostedId ? hostedRename75(RELAY65, hostedId, name) : true,
    nodeId ? Boolean(nodeBase75) && hostedRename75(nodeBase75!, nodeId, name) : true,
  ])
  return renamed.every(Boolean)
}

const jobsOf = (id: string | null): BuildJob[] => chatsWith(id).flatMap(({ buildJob }) => buildJob ?? [])

/** What its chat says leads to the page as long as there is one. */
async function leadTo(page: string, id: string | null): Promise<void> {
  const home = chatOf(id)
  const { messages = [] } = (home && (await wholeChat(home.id))) || {}
  for (const message of messages) {
    if (message.isPage && message.buildJobId20 === id) message.content = ledTo({ messages }, message.content, page)
  }
}

/** Puts its page online, at its former address if it has one. */
export async function publishBuild(record: ShelfRecord): Promise<HostedOutcome | 'running' | 'gone'> {
  for (const kept of [record, ...jobsOf(record.id)]) delete kept.keptOffline
  const chat = chatOf(record.id)
  if (chat && (isBuilding(chat) || isInFlightJobStatus1(chat.buildJob?.status))) return 'running'
  const job = (chat && hasProject(chat) && (await wholeChat(chat.id))?.buildJob) || (await filesOf(record))
  if (!job) return 'gone'
  const hosted = await publishHosted75(chat ?? null, job)
  for (const copy of jobsOf(record.id)) copy.hosted75 = hosted
  Object.assign(record, placesOf(hosted, record))
  await leadTo(hosted.workerUrl || hosted.nodeUrl || '', record.id)
  save()
  return hosted
}

/** Takes its page off the web and keeps the build. The answer are addresses that can still be opened for a while. */
export async function unpublish(
  { id, hostedId, nodeId, nodeBase75 }: Pick<ShelfRecord, 'id' | 'hostedId' | 'nodeId' | 'nodeBase75'>,
  { revokeShare = false }: { revokeShare?: boolean } = {},
): Promise<string[]> {
  const chat = chatOf(id)
  const job = chat?.buildJob ?? { jobId20: id ?? '', hosted75: { hostedId, nodeId, nodeBase75 } }
  const { waiting } = await teardownHosted116(chat ?? null, job, { revokeShare })
  for (const copy of jobsOf(id)) Object.assign(copy, { hosted75: null, keptOffline: true } satisfies BuildJob)
  const record = state.jobShelf20.find((one) => id && one.id === id)
  if (record) record.keptOffline = true
  if (waiting.length === 0) await leadTo('', id)
  save()
  return waiting
}

/** Asked before a build is deleted: what brings it back, and online again where it was. */
export function wayBackTo(record: ShelfRecord): () => Promise<void> {
  const jobs = jobsOf(record.id).map((job) => {
    const { hiddenFromChat20 = false, status } = job
    // To delete it stops what was under way, and nobody goes on with that by himself.
    return { job, before: { hiddenFromChat20, status: isInFlightJobStatus1(status) ? 'paused' : status } }
  })
  const wasOnline = Boolean(record.workerUrl || record.nodeUrl)
  return async () => {
    if (!state.jobShelf20.some(({ id }) => id === record.id)) state.jobShelf20 = [record, ...state.jobShelf20]
    for (const { job, before } of jobs) Object.assign(job, before satisfies BuildJob)
    save()
    if (wasOnline) await publishBuild(record)
  }
}

/** Its page goes too. The chats keep what was said, and no longer show the build. */
export async function deleteBuild(id: string): Promise<string[]> {
  for (const chat of chatsWith(id)) buildStop(chat.id)
  const record = state.jobShelf20.find((one) => one.id === id)
  const none = { hostedId: null, nodeId: null, nodeBase75: null }
  const waiting = await unpublish(record ?? { id, ...none }, { revokeShare: true })
  state.jobShelf20 = state.jobShelf20.filter((one) => one.id !== id)
  // No ordinary move leads here: the user wants it gone, whatever it was at.
  for (const job of jobsOf(id)) Object.assign(job, { hiddenFromChat20: true, status: 'abandoned' } satisfies BuildJob)
  save()
  return waiting
}
