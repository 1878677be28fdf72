import type { BuildJob, GateOutcome } from '#builder/job-record'
import type { Chat, Message } from '#core/records'
import type { Requirement } from '#memory/ledger'
import type { Understanding } from '#understand/intents'

declare module '#turn/conversation' {
  interface Conversation {
    /** The plan that was shown last; the stage tells whether it waits for a yes. */
    stagedPlan20?: object | null
  }
}

declare module '#core/late' {
  interface Wishes {
    foldBuildLog(): boolean
    /** Shows the files of the chat's build beside it, the named one first. False when it has none. */
    openCanvas20(chat: Chat, path?: string): boolean | Promise<boolean>
    /** Learns names of the user's own things from a plain statement. */
    teachCapture87(text: string): void
    isBuilding(chat: Chat): boolean
    /** Throws when the file may not be written now, or is no part of the build. */
    assertBuildWriteAllowed20(chat: Chat, job: BuildJob, path: string): void
    /** False for a file that the user has left out of what is to be changed. */
    scopeAllows20(job: BuildJob, path: string): boolean
    /** The one way in which a file of a build is changed. False when it was not. */
    mutateFile54(job: BuildJob, path: string, change: () => void, kind: string): Promise<boolean>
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
    /** What the user has said they want built; nothing when there is nothing yet. */
    buildSpecFromLedger20(chat: Chat): { specText: string } | null
    /** The quote of a requirement stands word for word in the message that it names. */
    verifyEvidence20(chat: Chat, requirement: Requirement): boolean
    /** "retry" and other orders about the chat's build. */
    jobCommand20(text: string, chat: Chat): object | null
    handleJobCommand20(command: object, chat: Chat): Promise<void>
    /** Orders about reminders and finished builds. */
    reminderCommand20(text: string, chat: Chat): object | null
    handleReminderCommand20(command: object, chat: Chat): Promise<void>
    /** Takes back the latest change of the chat's files, and says so. */
    undoLastEdit20(chat: Chat): Promise<boolean>
    /** The language that a finished build may be meant to be converted to. */
    convertAmbiguous75(text: string, understanding: Understanding): string | null
    evaluateWantReadiness20(understanding: Understanding): { ready: boolean; reason: string }
    /** Draws the build's card at the end of the message list. */
    renderBuildPanel(): void
    buildRefresh(chatId: string): void
    /** The conversation begins anew, and so does its build. */
    resetBuildJob(chat: Chat): void
    /** What a message offers as the next stage; null when the build has moved on. */
    stageActionValid32(chat: Chat, stored: unknown): { action: string; label: string } | null
    handleStageAction20(chat: Chat, action: string, message: Message): Promise<unknown>
    handleAddBack54(chat: Chat, path: string): Promise<unknown>
    /** The files that came with the message of a finished build, as an archive and one by one. */
    buildZipBlobDurable20(chatId: string, message: Message): Promise<{ blob: Blob | null; reason: string }>
    deliveredFiles(chat: Chat, message: Message): Promise<{ name: string; body: string }[] | undefined>
    /** Holds a finished project against what was asked for, and tries it out. */
    verifyBuild20(chat: Chat, job: BuildJob): Promise<GateOutcome>
    /** Notes which file of a build runs on a server. */
    serverEntry116(job: BuildJob): unknown
    checkpointSave116(jobId: string, state: object): Promise<unknown>
    /** Makes documents of their descriptions. */
    compileDocumentSpecs116(chat: Chat, job: BuildJob): Promise<{ failures: { path: string; err: string }[] }>
    /** The project's "package.json", written from its plan. */
    packageJsonContent(job: BuildJob, spec: string): string | Promise<string>
    zipFailLine75(job: { zipResult20: { ok: boolean; reason: string } }): string
    /** Hangs on a message what the chat's build offers as its next stage. */
    attachStageAction32(chat: Chat, message: Message): void
  }
}
