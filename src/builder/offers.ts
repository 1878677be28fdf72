import type { Chat } from '#core/records'
import type { Attachment } from '#files/attachment'
import type { DocumentPlan } from '#turn/context'

declare module '#core/late' {
  interface Offers {
    /** Learns names of the user's own things from a plain statement. */
    teachCapture87(text: string): void
    buildTurnPlan100(chat: Chat, text: string, files: Attachment[]): DocumentPlan | null
    isBuilding(chat: Chat): boolean
    noteBuildHold(chat: Chat): void
    buildStop(chatId: string): void
    /** What a tab opened to build one app keeps in place of the whole state. */
    runnerPayload(): unknown
    initRunner(): Promise<boolean>
    resumePending57(atStart: boolean): void
    capabilityLine20(): string
    /** What the chat's project is about. */
    workspaceContext20(chat: Chat): string
  }
}
