import { anyBuildRunning144, isBuilding } from '#builder/job/lock'
import { readBuildQueue144, writeBuildQueue144 } from '#builder/plan/waiting-builds'
import { builderSays } from '#builder/says'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { wholeChat } from '#core/whole-chats'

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
    const { startStagedBuild33 } = await import('#builder/plan/start-build')
    const { handled } = await startStagedBuild33(chat, { fromQueue144: true })
    // Else it was taken back while it waited, and the next one has its turn.
    if (handled) return
  }
}
