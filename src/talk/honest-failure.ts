/*
 * Decides whether a connection is really down, and gets an answer in plain words, with the text of
 * earlier files where the question seems to be about them. The answer streams into the bubble
 * while it comes, and a failure on the way yields a reply marked as a fault.
 */
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { vxUserAttachmentBlock20, vxUserAttachmentEntry20 } from '#files/for-model'
import { sessionState20 } from '#kit/notices'
import { chatWithFallbacksFor } from '#models/ask'
import type { Reply } from '#models/types'
import { getState } from '#relay/connection'
import { streamPainter } from '#talk/progress'

/** Only what is proven is called an outage. */
export function provenOutage114(): boolean {
  // While the session is being restored this wins over the checks below, even if the browser
  // reports that it is offline.
  if (['reconnecting', 'interrupted'].includes(sessionState20().state)) return false
  return ['no_network', 'server_unavailable'].includes(getState()) || !navigator.onLine
}

/** The model answers in words, with no tool at hand and nothing done. */
export function chatOnlyFallback76(text: string, chat: Chat, generation: Generation): Promise<Reply> {
  const ask = async () => {
    const fileCtx = await fileTextForChatFallback76(chat, text)
    return chatWithFallbacksFor(chat.id, text, { fileCtx, generation, onText: streamPainter(generation) })
  }
  return guard('Answering in words alone', ask, { text: '', failure: { kind: 'fault' } })
}

/** An earlier file counts when it came just now, or when the question names it. */
export function fileTextForChatFallback76(chat: Chat, question: string): Promise<string> {
  const named = question.toLowerCase()
  const read = async () => {
    const messages = chat.messages.filter(({ role }) => role === 'user').reverse()
    // Newest first, so index 0 and 1 are the last two user messages. Older files count only if the
    // question holds their whole name, in any case of letters.
    for (const [index, { fileManifest20: notes = [], fileText }] of messages.entries()) {
      const isRecent = index < 2
      const meant = notes.filter(({ name }) => isRecent || named.includes(name.toLowerCase()))
      const texts = await Promise.all(meant.map((note) => vxUserAttachmentEntry20(note, question)))
      const found = texts.filter(Boolean).join('\n\n')
      // The first message that yields text ends the search, so texts of different messages are
      // never mixed.
      if (found) return vxUserAttachmentBlock20(found)
      // Text kept on the message has no file name to match, so it counts for recent messages
      // alone.
      if (isRecent && fileText?.trim()) return vxUserAttachmentBlock20(framed(fileText))
    }
    return ''
  }
  return guard('Finding the file that a question is about', read, '')
}

const framed = (text: string) =>
  `[Previously attached file content — use this as the source for questions about that file.]\n${text}\n[End of previously attached file content.]`
