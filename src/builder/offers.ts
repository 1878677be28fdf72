import type { JobCommand } from '#builder/job/job-orders'
import { resetBuildJob } from '#builder/plan/begin-anew'
import { capabilityLine20 } from '#builder/plan/capabilities'
import '#builder/delivery/typed-into-app'
import { barredSites, buildResult, unfinishedButtons } from '#builder/delivery/result-buttons'
import { isAtWork, isBuilding } from '#builder/job/lock'
import { assertBuildWriteAllowed20 } from '#builder/job/may-go-on'
import { workspaceContext20 } from '#builder/plan/told-of-project'
import { addPieces, addPresses } from '#chats/messages/row-parts'
import { countDevice } from '#core/device-store'
import { guard } from '#core/guard'
import { late, offer, onFirstCall } from '#core/late'
import type { Chat } from '#core/records'
import { repaint, shows } from '#core/shows'
import { openChat, state } from '#core/state'
import { nowDoes } from '#models/abilities'

/** What runs builds, once there has been one: a Stop waits for nothing. */
let runs: typeof import('#builder/run-build') | undefined
const loadRuns = async () => {
  runs ??= await import('#builder/run-build')
  return runs
}

let card: typeof import('#builder/job/progress-card') | undefined

/** The files of a build beside its chat, once somebody has asked for them. */
let canvas: typeof import('#builder/canvas/canvas') | undefined

const { trigger } = onFirstCall(() => import('#builder/job/hooks'), 'trigger')

const builder = {
  /** Whoever plans, or watches over the tools, may forbid a call here. */
  r6HooksFor20: () => ({ trigger }),
  ...onFirstCall(() => import('#builder/delivery/project-of-fork'), 'copiedProject'),
  ...onFirstCall(() => import('#builder/job/sent-while-building'), 'keepForBuild'),
  /** Only a chat that builds keeps messages waiting. */
  async r6DrainInbox20(chatId: string, scope: 'input' | 'steer'): Promise<void> {
    if (state.chats[chatId]?.buildJob)
      await (await import('#builder/job/sent-while-building')).r6DrainInbox20(chatId, scope)
  },
  ...onFirstCall(
    () => import('#builder/finished/revert-sheets'),
    ...(['revertStage132', 'restoreBuild', 'openDiffReview132', 'openPartDelete132'] as const),
  ),
  assertBuildWriteAllowed20,
  buildResult,
  capabilityLine20,
  isBuilding,
  resetBuildJob,
  async buildRunPass(chatId: string): Promise<void> {
    return (await loadRuns()).buildRunPass(chatId)
  },
  /** Of a build that has ended, nothing is left to stop. */
  buildStop(chatId: string): void {
    const chat = state.chats[chatId]
    if (!chat || !isAtWork(chat)) return
    if (runs) runs.buildStop(chatId)
    else void guard('Stopping a build', async () => (await loadRuns()).buildStop(chatId), undefined)
  },
  /** Settles what an earlier page was building, and goes on with it. */
  async resumeBuilds(): Promise<void> {
    if (!Object.values(state.chats).some(({ buildJob }) => buildJob)) return
    await loadRuns()
    await (await import('#builder/job/resume')).resumeBuilds()
  },
  /** "retry" and other orders about the chat's build. */
  async handleJobCommand20(command: JobCommand, chat: Chat): Promise<void> {
    await loadRuns()
    return (await import('#builder/job/retry-and-stop')).handleJobCommand20(command, chat)
  },
  /** Opens or folds the card of a chat's build. */
  cardSetOpen20: (chat: Chat, isOpen: boolean) => card?.cardSetOpen20(chat, isOpen),
  foldBuildLog: () => card?.foldBuildLog() ?? false,
  ...onFirstCall(() => import('#builder/job/activity'), 'buildRefresh'),
  ...onFirstCall(() => import('#builder/delivery/finish'), 'postBuildCompletion', 'deliverBuild', 'fillShelf'),
  ...onFirstCall(() => import('#builder/delivery/zip'), ...(['buildZipBlobDurable20', 'zipFailLine75'] as const)),
  /**
   * What a message offers as the next stage; null when the build has moved on. A row is painted at once, so it has no
   * button until the file has come that judges it.
   */
  stageActionValid32(_chat: Chat, _stored: unknown): { action: string; label: string } | null {
    const load = async () => {
      const { stageActionValid32 } = await import('#builder/job/stage-action')
      offer({ stageActionValid32 })
      repaint()
    }
    void guard('Loading the buttons of a build', load, undefined)
    return null
  },
  ...onFirstCall(() => import('#builder/job/stage-action'), 'handleStageAction20'),
  ...onFirstCall(() => import('#builder/plan/propose-plan'), 'handleAddBack54'),
  ...onFirstCall(() => import('#builder/finished/update-app'), 'iterateBuild38'),
  ...onFirstCall(() => import('#builder/finished/undo'), 'undoLastEdit20'),
  ...onFirstCall(() => import('#builder/check/check-file'), 'faultIn'),
  ...onFirstCall(() => import('#builder/job/job-status'), 'mutateFile54'),
  ...onFirstCall(() => import('#builder/canvas/save'), 'bringCopiesUp'),
  workspaceContext20,
  /** Shows the files of the chat's build beside it, the named one first. False when it has none. */
  async openCanvas20(chat: Chat, path?: string, view?: 'text' | 'page'): Promise<boolean> {
    if (!chat.buildJob) return false
    canvas ??= await import('#builder/canvas/canvas')
    return canvas.openCanvas20(chat, path, view)
  },
  ...onFirstCall(() => import('#builder/finished/build-window'), 'openBuildWindow'),
  /** Where the page is the window of one build. */
  async fillOwnWindow(): Promise<void> {
    if (location.search.includes('vexora_build_runner20='))
      await (await import('#builder/finished/build-window')).fillBuildWindow()
  },
  refreshCanvas: (chatId: string) => canvas?.refreshCanvas(chatId),
  backFromCanvas: () => canvas?.backFromCanvas() ?? false,
  /** What a build that broke off has left beside its chat goes with the chat. */
  forgetBuild({ buildJob }: Chat): void {
    const id = buildJob?.jobId20
    if (!id || countDevice(`vexora_build_checkpoint116_v1:${id}`) === 0) return
    const clear = async () => (await import('#builder/delivery/checkpoints')).checkpointClear116(id)
    void guard('Forgetting a build', clear, { ok: false })
  },
  /** Every minute: pages that the user wants gone, while their server couldn't be reached. */
  async takeRestOffline(): Promise<void> {
    if (countDevice('vexora-still-online:') === 0) return
    await (await import('#builder/delivery/hosted-requests')).takeRestOffline()
  },
  ...onFirstCall(() => import('#builder/gate/try-and-mend'), 'verifyBuild20'),
  /** What the open chat wants to send to a service, as its build has made it. */
  async preparedCall(service: string) {
    if (!openChat()?.buildJob?.pendingDestination116) return null
    return (await import('#builder/delivery/destinations')).preparedCall(service)
  },
}

/** What a build is at stands behind the messages. Most chats have none. */
function showBuild(): void {
  const chat = openChat()
  card?.renderBuildPanel()
  if (card || !(chat?.build || chat?.buildJob)) return
  const load = async () => {
    card = await import('#builder/job/progress-card')
    card.renderBuildPanel()
  }
  void guard('Showing a build', load, undefined)
}
shows(showBuild)

type Builder = typeof builder

declare module '#core/late' {
  interface Offers extends Builder {}
}

offer(builder)
nowDoes('apps')
nowDoes('documents')

addPieces({ 'build-review': (message, chat) => unfinishedButtons(message, chat) ?? barredSites(message, chat) })
addPresses({
  'data-build-try': ({ chat, value }) => late.openCanvas20?.(chat, undefined, value as 'text' | 'page'),
  'data-build-allow': async ({ chat, value }) =>
    (await import('#builder/delivery/finish')).letPageReach(chat, value.split(' ')),
  'data-build-review': async ({ chat }) => (await import('#builder/gate/review')).openReview(chat),
})
