import type { DeliveredFiles } from '#builder/delivery/zip'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { isBuilding } from '#builder/job/lock'
import { hasProject } from '#builder/plan/requirements'
import { holdsOthersWords } from '#chats/others-words'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'

/** An app that was taken up again elsewhere stands in several chats, and has one newest version. */

export const chatsWith = (id: string | null): Chat[] =>
  Object.values(state.chats).filter(({ buildJob }) => id && buildJob?.jobId20 === id)

/** The chat with the newest version. One where the app was undone has none. */
export function chatOf(id: string | null): Chat | undefined {
  const home = state.jobShelf20.find((record) => id && record.id === id)?.chatId
  const rank = (chat: Chat) => [Number(hasProject(chat)), chat.buildJob?.finishedAt ?? 0, Number(chat.id === home)]
  return chatsWith(id).sort((one, other) => {
    const [here, there] = [rank(one), rank(other)]
    return there.map((value, at) => value - here[at]!).find((difference) => difference !== 0) ?? 0
  })[0]
}

/** The build as it was handed over, where nothing but its files is left. */
export function jobOf(id: string, name: string, { files, binary, base, at }: DeliveredFiles): BuildJob {
  return {
    ...emptyJob(),
    jobId20: id,
    projectName: name,
    status: 'done',
    completionPosted: true,
    finishedAt: at,
    files: { ...files },
    binaryFiles116: { ...binary },
    manifest: Object.keys(files).map((path) => ({ path })),
    ...(base && { zipSeed: true, zipBase: base }),
  }
}

/** After a change in one chat the others have it too, with the way back from there. What was entered in the app stays where it was. */
export async function bringPlacesUp(chat: Chat, job: BuildJob): Promise<void> {
  if (isTemporary(chat)) return
  for (const { id } of chatsWith(job.jobId20 ?? null)) {
    const other = id === chat.id ? undefined : await wholeChat(id)
    const copy = other?.buildJob
    const isSame = copy?.jobId20 === job.jobId20 && state.chats[chat.id]?.buildJob === job
    // One that is being changed there is brought up by its own end.
    if (!other || !copy || !isSame || isBuilding(other) || isInFlightJobStatus1(copy.status)) continue
    const { pageStore = job.pageStore, hiddenFromChat20 } = copy
    // What was read for the change may stand in it.
    if (holdsOthersWords(chat)) other.othersRead = true
    other.buildJob = structuredClone({ ...job, pageStore, hiddenFromChat20 })
    save(other)
  }
}
