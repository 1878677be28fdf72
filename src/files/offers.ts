import { offer } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import { clearAttachments } from '#files/attachment'
import { trackBlob } from '#files/blobs'
import { loadHighlighter76 } from '#files/libraries'
import type { AnsweringTurn } from '#turn/context'
import type { FileNote } from '#turn/set-up'

const files = { clearAttachments, loadHighlighter76, trackBlob }
type Files = typeof files

declare module '#core/late' {
  interface Offers extends Files {
    /** Writes the files of a reply into the archive they belong to. */
    applyZipEdits(chat: Chat, text: string, answer: Message): Promise<void>
    attachAskedFile52(chat: Chat, text: string, answer: Message): Promise<void>
    /** What can be said of the files themselves, when a model only greets. */
    answerFromFiles(turn: AnsweringTurn): string | undefined
    fileStore20: { get(id: string): Promise<{ text: string } | null> }
    /** Gives up the chat's stored files, as far as no other chat refers to them. */
    releaseChatFiles76(chat: Chat): void
    /** The open chat's banner when it came from a shared link, else none. */
    maybeShowSharedBanner159(): void
    /** Removes stored files that no message points at any more. */
    pruneFileStore76(): Promise<void>
    /** The composer's way in for picked, dropped and pasted files. */
    handleFiles(files: File[]): Promise<void>
    /** Hands a file to the user, in whichever way the device takes it. */
    downloadBlob(file: Blob | string, name: string): Promise<{ ok: boolean }>
    fileToStoredItem(file: File): Promise<Attachment | null>
    vxReadErrorText20(reason: string): string
    makePdf(name: string, text: string, pictures: string[]): Promise<{ blob: Blob; filename: string } | null>
    blobToBase6476(blob: Blob): Promise<string | null>
    /** A link that gives the file once, for ten minutes. */
    createExpiringFileLink76(name: string, base64: string): Promise<string | null>
    visionOnDevice(pictures: string[], question: string): Promise<{ ok: true; text: string } | { ok: false }>
    /** What a file holds that the question is about, as material from outside, and the frame around all such files. */
    vxUserAttachmentEntry20(file: Attachment | FileNote, question: string): Promise<string>
    vxUserAttachmentBlock20(entries: string): string
  }
}

offer(files)
