import { offer } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import { clearAttachments } from '#files/attachment'
import { downloadBlob } from '#files/downloads'
import { loadHighlighter76 } from '#files/libraries'
import { blobToBase6476, createExpiringFileLink76 } from '#files/share'
import { maybeShowSharedBanner159 } from '#files/shared-chat'
import type { AnsweringTurn } from '#turn/context'
import type { FileNote } from '#turn/sent-files'

const files = {
  blobToBase6476,
  clearAttachments,
  createExpiringFileLink76,
  downloadBlob,
  loadHighlighter76,
  maybeShowSharedBanner159,
}
type Files = typeof files

/** `error` is a sentence for the user. */
export interface OfficeText {
  ok: boolean
  text?: string
  error?: string
}

declare module '#core/late' {
  interface Offers extends Files {}

  interface Wishes {
    /** Writes the files of a reply into the archive they belong to. */
    applyZipEdits(chat: Chat, text: string, answer: Message): Promise<void>
    attachAskedFile52(chat: Chat, text: string, answer: Message): Promise<void>
    /** What can be said of the files themselves, when a model only greets. */
    answerFromFiles(turn: AnsweringTurn): string | undefined
    fileStore20: {
      get(id: string): Promise<{ text: string } | null>
      /** The text goes with the last who refers to it. */
      releaseRef?(id: string): Promise<number | null>
      addRef?(id: string): Promise<number | null>
      /** A new text begins with one reference. False when it couldn't be stored for good. */
      put?(id: string, record: { text: string; [field: string]: unknown }): Promise<boolean>
      listAll?(): Promise<{ id: string; name: string; size: number; type: string }[]>
    }
    /** The archives that wait in the composer or were sent, by their keys. */
    zipWorkspaces: ReadonlyMap<string, { files: ReadonlyMap<string, unknown> | Record<string, unknown> }>
    releaseAttachmentZip20(key: string): void
    /** What a reading has really found, such as "4 pages · 9,000 characters read". */
    attachmentStatsLine65(file: Attachment): string
    /** Gives up the chat's stored files, as far as no other chat refers to them. */
    releaseChatFiles76(chat: Chat): void
    /** Removes stored files that no message points at any more. */
    pruneFileStore76(): Promise<void>
    /** The composer's way in for picked, dropped and pasted files. */
    handleFiles(files: File[]): Promise<void>
    fileToStoredItem(file: File): Promise<Attachment | null>
    vxReadErrorText20(reason: string): string
    extractDocxResult20(file: File): Promise<OfficeText>
    extractXlsxResult20(file: File): Promise<OfficeText>
    extractPptxResult20(file: File): Promise<OfficeText>
    makePdf(name: string, text: string, pictures: string[]): Promise<{ blob: Blob; filename: string } | null>
    visionOnDevice(pictures: string[], question: string): Promise<{ ok: true; text: string } | { ok: false }>
    /** What a file holds that the question is about, as material from outside, and the frame around all such files. */
    vxUserAttachmentEntry20(file: Attachment | FileNote, question: string): Promise<string>
    vxUserAttachmentBlock20(entries: string): string
  }
}

offer(files)
