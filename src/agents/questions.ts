import { buildQuestion, type FormattedAnswer, formatQuestionAnswers, type Question } from '#agents/runtime/questions'
import type { Chat } from '#core/records'
import { save } from '#core/storage'

/** What a reply can be, when it isn't clear which one is wanted. */
const kinds = [
  { label: 'Short summary', value: 'summary' },
  { label: 'Step-by-step guide', value: 'guide' },
  { label: 'Working code', value: 'code' },
]

/** Asks the user in buttons. The next message of the chat is the answer, whatever it says. */
export function r6AskQuestion20(chat: Chat, question: string, { multiple = false } = {}): Question {
  const asked = buildQuestion(question, kinds, 0, { multiple })
  chat.r6PendingQuestion20 = asked
  save(chat)
  return asked
}

const dismissals = ['', 'skip', 'never mind', 'forget it', 'no thanks', 'dismiss', 'cancel']

type Option = Pick<Question['options'][number], 'label' | 'value'>

export interface Asked {
  question: string
  options: Option[]
  multiple?: boolean
}

/** What the user has answered, as the model is told it. */
export function readAnswer(question: Asked, text: string): FormattedAnswer {
  const said = text.trim()
  if (dismissals.includes(said.toLowerCase())) return formatQuestionAnswers(question, null)
  const pick = (part: string) => pickedFrom(question.options, part.trim().toLowerCase())
  if (!question.multiple) return formatQuestionAnswers(question, pick(said) ?? said)
  const picked = said.split(',').flatMap((part) => (part.trim() && pick(part)) || [])
  return formatQuestionAnswers(question, picked.length > 0 ? picked : said)
}

/** By its number, by its words or by what it stands for. */
function pickedFrom(options: readonly Option[], said: string): string | undefined {
  const numbered = options[Number.parseInt(said, 10) - 1]
  return (
    numbered ??
    options.find(({ label, value }) => label.toLowerCase().includes(said) || said.includes(value.toLowerCase()))
  )?.value
}
