/*
 * Answers questions about what is remembered of the user without calling a model. A request for
 * everything gets a listing of long-term entries, facts and the chat summary. A question about one
 * detail is answered as never mentioned only when nothing at all is known that might hold it;
 * otherwise 'next' hands the turn on.
 */
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { isLearning } from '#memory/extract'
import { factSource72 } from '#memory/facts'
import { coreMemory, getSummary67, listFacts76, readLongTerm } from '#memory/memory'
import { knowAboutMe76, memoryUnknown80 } from '#memory/questions'
import { begunLarge } from '#rules/text'
import type { AnsweringTurn, Outcome } from '#talk/context'
import { endWith } from '#turn/direct-answer'

const nothingStored =
  "I don't have anything stored about you yet — tell me something and I'll remember it for next time."
const neverMentioned =
  "I checked my memory and this chat — that was never mentioned, so I don't know it, and I won't guess. Tell me and I'll remember it for next time."

/** Questions about the memory are answered from it, never from a model's idea of it. */
export function memoryAnswers(turn: AnsweringTurn): Outcome {
  const { text, chat, generation, files } = turn
  if (knowAboutMe76(text)) return endWith(turn, whatIsKnown())
  // A file now or earlier in the chat may contain the answer, so "never mentioned" can't be
  // claimed.
  const mayStandInAFile = files.length > 0 || chat.messages.some(hasFiles)
  // Words can't tell whether "What's my job?" is answered by "is a nurse": a model that sees all facts can.
  if (mayStandInAFile || knowsTheUser() || !memoryUnknown80(text, chat, generation.recall)) return 'next'
  return endWith(turn, neverMentioned)
}

/** Also when something said just now has not been learnt yet. */
function knowsTheUser(): boolean {
  // The preferred language says nothing about who the user is, so it would only block the honest
  // "never mentioned".
  const facts = state.facts.filter((fact) => !fact.startsWith('Preferred language:'))
  return facts.length + state.pendingFacts87.length > 0 || coreMemory() !== '' || isLearning()
}

/**
 * A source without an entry here gives undefined, which is filtered out of the line.
 */
const labels: Record<string, string> = { user: '(you told me)', file: '(from a file)' }
const day = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short', year: 'numeric' })

function whatIsKnown(): string {
  const facts = listFacts76()
  const summary = getSummary67().text
  // Blank entries vanish, as flatMap flattens the empty array. Preferences holding "hates
  // coriander" become "- Preferences: hates coriander".
  const stated = Object.entries(readLongTerm()).flatMap(([name, text]) => {
    const label = name === 'identity' ? '' : `${begunLarge(name)}: `
    return text.trim() ? `- ${label}${text.trim()}` : []
  })
  // A summary alone is enough for a listing.
  if (facts.length + stated.length === 0 && !summary) return nothingStored
  const lines = facts.map(({ text, date }) => {
    const when = date ? `— ${day.format(new Date(date))}` : ''
    // A dated fact the user told reads like "- Has a dog (you told me) — 5 Mar 2024"; without
    // source or date, those parts and their spaces are left out.
    return ['-', text, labels[factSource72(text)], when].filter(Boolean).join(' ')
  })
  const ofChat = summary ? ['', 'How I remember this chat:', summary] : []
  const where = ['', 'Settings → Memory shows where each of these came from, and lets you correct or delete it.']
  return ['Here is what I remember about you:', ...stated, ...lines, ...ofChat, ...where].join('\n')
}

/**
 * Only files on user messages count, either through a manifest or as entries with zip data.
 */
function hasFiles({ role, fileManifest20, files }: Chat['messages'][number]): boolean {
  return role === 'user' && Boolean(fileManifest20?.length || files?.some((file) => file.zipKey || file.zipManifest))
}
