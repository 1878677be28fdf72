import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { mayBeReplaced, statementsIn } from '#memory/corrections'
import { addFact, factSource72, retireWhere } from '#memory/facts'
import { getSummary67, listFacts76 } from '#memory/memory'
import { knowAboutMe76, memoryUnknown80 } from '#memory/questions'
import { contentWords, factTokens, shared } from '#memory/words'
import type { AnsweringTurn, Outcome } from '#turn/context'
import { endWith } from '#turn/direct-answer'
import { isOfUser } from '#turn/wishes'

const nothingStored =
  "I don't have anything stored about you yet — tell me something and I'll remember it for next time."
const neverMentioned =
  "I checked my memory and this chat — that was never mentioned, so I don't know it, and I won't guess. Tell me and I'll remember it for next time."

/** Questions about the memory are answered from it, never from a model's idea of it. */
export function memoryAnswers(turn: AnsweringTurn): Outcome {
  const { text, chat, generation, files, message } = turn
  if (!chat.ephemeral && isOfUser(message ?? {}))
    guard('Correcting what is remembered', () => correct(text, chat), undefined)
  if (knowAboutMe76(text)) return endWith(turn, whatIsKnown())
  const mayStandInAFile = files.length > 0 || chat.messages.some(hasFiles)
  if (mayStandInAFile || !memoryUnknown80(text, chat, generation.recall)) return 'next'
  return endWith(turn, neverMentioned)
}

const corrects =
  /\b(?:correction|replacing|instead of|used to be|(?:now|previously) (?:named|called))\b|\bcorrect:(?=\w)/i
const renames = /\b(?:(?:now|currently|is now) (?:named|called)|current name is|renamed to)\b/i
const newValue = /\b(?:named|called|renamed to|name is)\s+(\p{L}+(?:\s+\p{L}+){0,3})/iu
const isNamed = /\b(?:named|called)\b/i
/** That both are called something doesn't make the dog the boat. */
const subjectOf = (text: string) => contentWords(text.replace(/\b(?:named?|called|renamed|now|currently)\b/gi, ' '))
const stands = /\b(?:still|remains?)\s+(?:called|named)\b/i

/** "It is now called Lumen": what spoke of the old name goes, and the new one is kept. */
function correct(message: string, chat: Chat): void {
  const text = statementsIn(message)
  if (!corrects.test(text)) return
  const words = factTokens(text)
  let changed = retireWhere((fact) => mayBeReplaced(fact, text) && shared(contentWords(fact), words) >= 2)
  if (renames.test(text)) changed = learnName(text, chat) || changed
  if (changed) save()
}

function learnName(text: string, chat: Chat): boolean {
  const sentences = text.split(/(?<=[.!?])\s+/).map((sentence) => sentence.trim().slice(0, 200))
  const told = { source: 'user', chatId: chat.id } as const
  const learn = (sentence: string) => sentence.length >= 12 && addFact(sentence, told)
  const said = sentences.find((sentence) => renames.test(sentence)) ?? sentences[0]!
  const learnt = learn(said)
  const value = learnt && factTokens(newValue.exec(said)?.[1] ?? '')
  if (value && value.size > 0) {
    const isStale = (fact: string) =>
      !said.startsWith(fact) &&
      isNamed.test(fact) &&
      shared(subjectOf(fact), subjectOf(said)) >= 1 &&
      shared(factTokens(fact), value) < value.size
    retireWhere(isStale)
  }
  const confirmed = sentences.slice(1).filter((sentence) => sentence !== said && stands.test(sentence))
  return confirmed.map(learn).some(Boolean) || learnt
}

const labels: Record<string, string> = { user: '(you told me)', file: '(from a file)' }
const day = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short', year: 'numeric' })

function whatIsKnown(): string {
  const facts = listFacts76()
  const summary = getSummary67().text
  if (facts.length === 0 && !summary) return nothingStored
  const lines = facts.map(({ text, date }) => {
    const when = date ? `— ${day.format(new Date(date))}` : ''
    return ['-', text, labels[factSource72(text)], when].filter(Boolean).join(' ')
  })
  const ofChat = summary ? ['', 'How I remember this chat:', summary] : []
  return ['Here is what I remember about you:', ...lines, ...ofChat].join('\n')
}

function hasFiles({ role, fileManifest20, files }: Chat['messages'][number]): boolean {
  return role === 'user' && Boolean(fileManifest20?.length || files?.some((file) => file.zipKey || file.zipManifest))
}
