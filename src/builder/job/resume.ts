import { BuildClaims } from '#agents/runtime/claims'
import { checkSurvivingSubagentJobs132, isBuiltElsewhere } from '#agents/unfinished-jobs'
import { layCheckpoint116 } from '#builder/delivery/checkpoints'
import { fillShelf, postBuildCompletion } from '#builder/delivery/finish'
import { isUntold, setJobStatus20 } from '#builder/job/job-status'
import { anyBuildRunning144, isAtWork, isBuilding, takeBuild } from '#builder/job/lock'
import { drainBuildQueue144 } from '#builder/plan/start-next-build'
import { buildRunPass } from '#builder/run-build'
import { builderSays } from '#builder/says'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { followOtherTabs, save } from '#core/storage'
import { savedChats } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'

/** Settles what an earlier page was building, and goes on with what the open chat was at. The others go on when they are opened. */
export async function resumeBuilds(): Promise<void> {
  void guard('Clearing what says that something is built', checkSurvivingClaimsR6, null)
  const lasting = savedChats()
  await Promise.all(lasting.map((chat) => guard('Taking up a build', () => resumeOne(chat), undefined)))
  // What was taken up again is not told of.
  void guard('Telling of agents that broke off', checkSurvivingSubagentJobs132, null)
  void drainBuildQueue144()
  guard('Listing builds', fillShelf, undefined)
}

async function tell({ id }: Chat): Promise<void> {
  // Another window may be about to say it.
  const release = await takeBuild(id)
  if (!release) return
  try {
    const chat = await wholeChat(id)
    await readyToSay(chat)
    if (chat?.buildJob && isUntold(chat.buildJob)) await postBuildCompletion(chat, chat.buildJob)
  } finally {
    release()
  }
}

const isOpen = ({ id }: Chat) => id === state.currentChatId
const isCutOff = (chat: Chat) =>
  !isBuilding(chat) && (isAtWork(chat) || (chat.buildJob?.cutOff === true && isOpen(chat)))

async function resumeOne(chat: Chat): Promise<void> {
  if (chat.buildJob && isUntold(chat.buildJob)) void guard('Telling of a finished build', () => tell(chat), undefined)
  if (!isCutOff(chat) || (await isBuiltElsewhere(chat, resumeBuilds))) return
  await readyToSay(chat)
  // The other window may have finished it meanwhile.
  if (!(await followOtherTabs()) || state.chats[chat.id] !== chat || !isCutOff(chat)) return
  const job = chat.buildJob!
  const isKnown = job.cutOff === true
  delete job.cutOff
  if (!isKnown) guard('Reading the state that a build had kept', () => layCheckpoint116(job), undefined)
  const isHeld = chat.conv20?.holdBuilds === true
  setJobStatus20(job, isHeld || job.manifest?.length || job.status === 'building' ? 'paused' : 'idle')
  // What was begun since has its turn first, and a button below this one goes on with it.
  const goesOn = !isHeld && isOpen(chat) && !(isKnown && anyBuildRunning144(chat.id))
  if (goesOn) Object.assign(job, { stop: false, stopped: false })
  else {
    job.notice = builderSays(chat)('stage.wasClosed')
    if (!isHeld && !isOpen(chat)) job.cutOff = true
  }
  save(chat)
  if (goesOn) void buildRunPass(chat.id)
}

export type Claims = { checked: true; surviving: number; abandoned: number } | { checked: false }

/** Each run has left word of itself. What no build stands behind any more goes. */
export async function checkSurvivingClaimsR6(): Promise<Claims> {
  try {
    const surviving = await BuildClaims.surviving()
    const over = surviving.filter(({ chatId }) => !isInFlightJobStatus1(state.chats[chatId]?.buildJob?.status))
    for (const { id } of over) await BuildClaims.clear(id, 'abandoned')
    return { checked: true, surviving: surviving.length, abandoned: over.length }
  } catch {
    return { checked: false }
  }
}
