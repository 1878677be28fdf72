import { answeredNow } from '#chats/message'
import { latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import type { Attachment } from '#files/attachment'
import { lastDeliveredCode143 } from '#models/told-of-surroundings'
import { codePicture, ordersPictureOfCode } from '#rules/asks/code-picture'
import { toolArguments } from '#wishes/intents'
import type { Order } from '#wishes/wish'

const codeFile = /\.(?:js|ts|py|java|c|cpp|h|html|css|json|sh|go|rs|rb|php|kt|swift)$/i
const namesCode = /c[oó]d(?:e|igo|ice)|s[ck]ript|snippet|代码/i

const drawing = (code: string): Order => ({
  intent: 'carbon_image',
  tool: toolArguments({ kind: 'carbon', code }) ?? null,
})

/** A picture of code that stands in the message, in a file with it, or in the answer before: "Turn that code into an image". */
export function codeToDraw(text: string, own: string, chat?: Chat, files: readonly Attachment[] = []): Order | null {
  const code = codePicture(text, own)
  if (code) return drawing(code)
  if (!ordersPictureOfCode(own)) return null
  if (files.length > 0) return files.some(({ name }) => codeFile.test(name)) ? { intent: 'carbon_image' } : null
  return codeBefore(own, chat)
}

/** The code that a model means with "that code", once it has ordered a picture of it. One that has come with the message goes first. */
export function codeBefore(named: string, chat?: Chat): Order | null {
  if (chat && answeredNow(chat)?.files?.some(({ name = '' }) => codeFile.test(name))) return { intent: 'carbon_image' }
  const before = lastDeliveredCode143(chat)
  const isMeant = namesCode.test(named) || latestAnswer(chat)?.content.includes('```')
  return before && isMeant ? drawing(before.code) : null
}

/** Told to write down all that a picture shows, a model may do so with the code itself. */
export const quotesCode = (named: string, chat?: Chat): boolean =>
  (lastDeliveredCode143(chat)?.code ?? '')
    .split('\n')
    .some((line) => line.trim().length >= leastLine && named.includes(line.trim()))
const leastLine = 8
