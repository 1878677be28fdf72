import type { BuildJob } from '#builder/job-record'
import { anyBuildRunning144, isBuilding } from '#builder/lock'
import { builderSays } from '#builder/says'
import { readBuildQueue144, writeBuildQueue144 } from '#builder/waiting-builds'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { cut, textOf } from '#rules/text'

/** Starts the oldest build that waits and can start. */
export async function drainBuildQueue144(): Promise<void> {
  await guard('Starting the next build', drain, undefined)
}

async function drain(): Promise<void> {
  for (;;) {
    const [first, ...others] = readBuildQueue144()
    if (!first) return
    const waiting = state.chats[first.chatId]
    if (waiting && (isBuilding(waiting) || anyBuildRunning144(waiting.id))) return
    writeBuildQueue144(others)
    // Whether its plan still holds is told by what was said there.
    const chat = await wholeChat(first.chatId)
    if (!chat) continue
    await readyToSay(chat)
    if (chat.conv20?.holdBuilds) {
      await postAssistant20(chat, builderSays(chat)('stage.skipped'))
      continue
    }
    const { startStagedBuild33 } = await import('#builder/start-build')
    const { handled } = await startStagedBuild33(chat, { fromQueue144: true })
    // Else it was taken back while it waited, and the next one has its turn.
    if (handled) return
  }
}

const mostListed = 24

/** Lists the build among the user's jobs, on all devices. Nothing runs there. */
export async function registerWorkerBuildJob144(chat: Chat, job: BuildJob): Promise<void> {
  if (job.workerJobId144 || isTemporary(chat)) return
  const payload = {
    prompt: cut(job.specText20 || job.projectName || '', 500),
    paths: (job.manifest ?? []).slice(0, mostListed).map(({ path }) => path),
    jobId20: job.jobId20 ?? '',
    workerBuild144: true,
  }
  const submit = async () => late.VexoJobs20?.submitBackgroundJob('build', payload, chat.id)
  const answer = await guard('Listing a build', submit, undefined)
  const id = answer && 'ok' in answer ? textOf(answer.job.id) : ''
  if (!id) return
  job.workerJobId144 = id
  save(chat)
}

/** The run has ended, however it did. */
export async function leaveJobList(job: BuildJob): Promise<void> {
  const { workerJobId144: id } = job
  if (!id) return
  delete job.workerJobId144
  await late.VexoJobs20?.markBuildJobDone144(id)
}
