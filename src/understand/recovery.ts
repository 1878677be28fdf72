/*
 * Routes a message whose reading came back as failed or unclear. The word rules are tried first in
 * both cases, and what they find goes to `act` if the case allows it. Otherwise an unclear message
 * gets a question in the chat, while a failed one tries to fall through to tools, then may get a
 * request to describe the build again, and last of all the terminal answer. The order of these
 * steps decides which reply the user sees.
 */
import { buildVerb20 } from '#builder/turn-shape'
import type { Generation } from '#core/generation'
import type { Chat } from '#core/records'
import { intentTextOf } from '#rules/asks/turn-text'
import { oneLine } from '#rules/text'
import type { Dispatch } from '#talk/context'
import { captureFailureState120, failedFallthrough34, understandingTerminal724 } from '#talk/honest-failure'
import type { Failed, Unclear } from '#talk/reading'
import { say } from '#talk/say'
import { logDescribeFirstTrace35 } from '#talk/trace'
import { plainLine } from '#understand/call'
import { synthUnderstanding20 } from '#understand/pre-checks'
import type { Intent, Understanding } from '#wishes/intents'

interface Unread {
  text: string
  chat: Chat
  reading: Failed | Unclear
  generation: Generation
  act(understanding: Understanding): Promise<Dispatch>
}

/**
 * For a message without an understanding. It may still be plain by its words; otherwise the user is asked, when the
 * message was unclear, or told that the services could not be reached, when it was not.
 */
export async function recover({ text, chat, reading, generation, act }: Unread): Promise<Dispatch> {
  const plain = synthUnderstanding20(text, chat)?.understanding
  if (reading.status === 'FAILED') {
    return plain && holdsWithoutModel(plain.intent, chat) ? act(plain) : afterFailure(text, chat, reading, generation)
  }
  // Unlike after a failure, plain intents of nearly every sort go ahead. A `build_request` does so
  // only where `chat.build` is set; elsewhere the user is asked.
  return plain && (plain.intent !== 'build_request' || chat.build) ? act(plain) : ask(text, chat, reading)
}

/** Nothing that starts work or confirms it rests on words alone while no model can be asked. */
function holdsWithoutModel(intent: Intent, chat: Chat): boolean {
  return intent === 'url_read' || intent === 'browser_lifecycle' || (intent === 'build_request' && chat.build === true)
}

async function afterFailure(text: string, chat: Chat, reading: Failed, generation: Generation): Promise<Dispatch> {
  const reads = failedFallthrough34(text)
  // What counts is `reads` itself: with its `tools` null the message still falls through, and only
  // null for the whole leads on to the replies below.
  logDescribeFirstTrace35(generation.trace35, 'G', { ran: true, fallthrough: reads !== null })
  if (reads) return { handled: false, preDetectedTools: reads.tools ?? undefined }
  const isFirst = chat.messages.filter(({ role }) => role === 'user').length === 1
  if (chat.build && (isFirst || buildVerb20(intentTextOf(text)))) {
    return say(
      chat,
      "I couldn't understand that build request — could you describe the project again in your own words?",
    )
  }
  return understandingTerminal724(text, chat, generation, captureFailureState120(reading.diag))
}

const folded = (text: string) => oneLine(text).toLowerCase()

function ask(text: string, chat: Chat, { suggestedWant76 = '' }: Unclear): Promise<Dispatch> {
  const reading = plainLine(suggestedWant76)
  // “Book a table” as the reading of “book a table” folds to the same line, and asking about it
  // would only echo the user. Then, as without a suggestion, the open question is put.
  return reading && folded(reading) !== folded(text)
    ? say(chat, `I may have read that as: “${reading}”. Is that what you meant? If not, tell me what you wanted.`)
    : say(
        chat,
        'I want to make sure I understand you before I do anything. Could you say that again in your own words - what would you like me to do?',
      )
}
