import type { HostedOutcome } from '#builder/delivery/hosted-page'
import type { BuildJob, GateOutcome } from '#builder/job-record'
import { assertBuildWriteAllowed20 } from '#builder/permits'
import { countDevice } from '#core/device-store'
import { guard } from '#core/guard'
import { late, offer, onFirstCall } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { Understanding } from '#understand/intents'

/** Puts pages online, once there has been one. */
let pages: typeof import('#builder/delivery/hosted-page') | undefined

const builder = {
  assertBuildWriteAllowed20,
  /**
   * What a message offers as the next stage; null when the build has moved on. A row is painted at once, so it has no
   * button until the file has come that judges it.
   */
  stageActionValid32(_chat: Chat, _stored: unknown): { action: string; label: string } | null {
    const load = async () => {
      const { stageActionValid32 } = await import('#builder/stage-action')
      offer({ stageActionValid32 })
      late.renderMessages?.()
    }
    void guard('Loading the buttons of a build', load, undefined)
    return null
  },
  ...onFirstCall(() => import('#builder/stage-action'), 'attachStageAction32', 'handleStageAction20'),
  ...onFirstCall(() => import('#builder/proposal'), 'handleAddBack54'),
  ...onFirstCall(() => import('#builder/updates'), 'iterateBuild38'),
  ...onFirstCall(() => import('#builder/undo'), 'undoLastEdit20'),
  ...onFirstCall(() => import('#builder/job'), 'mutateFile54'),
  /** Puts the page of a finished build on the web, and says where it stands. */
  async publishHosted75(chat: Chat, job: BuildJob): Promise<HostedOutcome> {
    pages ??= await import('#builder/delivery/hosted-page')
    return pages.publishHosted75(chat, job)
  },
  /** Only what has been put online just now has anything to say. */
  hostedLines75: (outcome: HostedOutcome | null) => pages?.hostedLines75(outcome) ?? [],
  ...onFirstCall(() => import('#builder/delivery/hosted-page'), 'teardownHosted116'),
  ...onFirstCall(
    () => import('#builder/delivery/versions'),
    ...(['snapshotVersion116', 'switchBuildVersion116', 'stopBuildPart116'] as const),
  ),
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
}
type Builder = typeof builder

declare module '#core/late' {
  interface Offers extends Builder {}

  interface Wishes {
    /** Works on the chat's job until it has ended. Nothing is offered to be built before this is there. */
    buildRunPass(chatId: string): Promise<void>
    /** The one file that a text asks for by name, and no other. */
    singleFileAskOf(text: string): string | null
    /** What a project that the user has brought along says of its own conventions. */
    guideTextForChat20(chat: Chat): string | Promise<string>
    foldBuildLog(): boolean
    /** Shows the files of the chat's build beside it, the named one first. False when it has none. */
    openCanvas20(chat: Chat, path?: string): boolean | Promise<boolean>
    /** Learns names of the user's own things from a plain statement. */
    teachCapture87(text: string): void
    isBuilding(chat: Chat): boolean
    noteBuildHold(chat: Chat): void
    buildStop(chatId: string): void
    /** What a tab opened to build one app keeps in place of the whole state. */
    runnerPayload(): unknown
    initRunner(): Promise<boolean>
    /** Settles what an earlier page was building, and goes on with it. */
    resumeBuilds(): void
    capabilityLine20(): string
    /** What the chat's project is about. */
    workspaceContext20(chat: Chat): string
    /** "retry" and other orders about the chat's build. */
    jobCommand20(text: string, chat: Chat): object | null
    handleJobCommand20(command: object, chat: Chat): Promise<void>
    /** Orders about reminders and finished builds. */
    reminderCommand20(text: string, chat: Chat): object | null
    handleReminderCommand20(command: object, chat: Chat): Promise<void>
    /** The language that a finished build may be meant to be converted to. */
    convertAmbiguous75(text: string, understanding: Understanding): string | null
    /** Draws the build's card at the end of the message list. */
    renderBuildPanel(): void
    buildRefresh(chatId: string): void
    /** The conversation begins anew, and so does its build. */
    resetBuildJob(chat: Chat): void
    /** The project as it is now, packed. */
    buildZipBlob(job: BuildJob): Promise<Blob | null>
    /** The files that came with the message of a finished build, as an archive and one by one. */
    buildZipBlobDurable20(chatId: string, message: Message): Promise<{ blob: Blob | null; reason: string }>
    deliveredFiles(chat: Chat, message: Message): Promise<{ name: string; body: string }[] | undefined>
    /** Holds a finished project against what was asked for, and tries it out. */
    verifyBuild20(chat: Chat, job: BuildJob): Promise<GateOutcome>
    /** Notes which file of a build runs on a server. */
    serverEntry116(job: BuildJob): unknown
    /** Makes documents of their descriptions. */
    compileDocumentSpecs116(chat: Chat, job: BuildJob): Promise<{ failures: { path: string; err: string }[] }>
    /** The project's "package.json", written from its plan. */
    packageJsonContent(job: BuildJob, spec: string): string | Promise<string>
    zipFailLine75(job: { zipResult20: { ok: boolean; reason: string } }): string
    /** Settles what a finished build hands over, and tells the user of it. Never fails. */
    postBuildCompletion(chat: Chat, job: BuildJob): Promise<void>
    ensurePackageJson(job: BuildJob): unknown
    /** Opens or folds the card of a chat's build. */
    cardSetOpen20(chat: Chat, isOpen: boolean): void
    buildDestinationCall116(chat: Chat, job: BuildJob, destination: string): object | Promise<object>
  }
}

offer(builder)
