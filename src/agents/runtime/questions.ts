import { isRecord, listOf } from '#rules/record'
import { textOf } from '#rules/text'

export interface QuestionOption {
  label: string
  value: string
  recommended: boolean
}

export interface Question {
  question: string
  /** The recommended one stands first. */
  options: QuestionOption[]
  /** Several may be picked. */
  multiple: boolean
  /** The user may always answer in their own words, or not at all. */
  freeText: true
  dismissible: true
}

export function buildQuestion(
  question: string,
  given?: unknown,
  recommendedIndex = 0,
  more?: { multiple?: boolean } | null,
): Question {
  const options = listOf(given)
    .map((option, place): QuestionOption => {
      const label = textOf(isRecord(option) ? option.label : option).trim()
      return { label, value: pickedValue(option), recommended: place === recommendedIndex }
    })
    .filter(({ label }) => label)
    .sort((one, other) => Number(other.recommended) - Number(one.recommended))
    .map((option) => (option.recommended ? { ...option, label: `${option.label} (Recommended)` } : option))
  return {
    question: textOf(question).trim(),
    options,
    multiple: Boolean(more?.multiple),
    freeText: true,
    dismissible: true,
  }
}

/** Of an option or of what was picked, which may also be a bare text. */
function pickedValue(pick: unknown): string {
  return textOf(isRecord(pick) ? (pick.value ?? pick.label) : pick).trim()
}

export interface FormattedAnswer {
  /** For the model. */
  text: string
  dismissed: boolean
  value?: string
  values?: string[]
}

/** Silence is told as silence, never as a yes. */
export function formatQuestionAnswers(question: string | Pick<Question, 'question'>, answer: unknown): FormattedAnswer {
  const values = Array.isArray(answer) ? answer.map(pickedValue).filter(Boolean) : null
  const value = values ? values.join(', ') : pickedValue(answer)
  if (!values && (!value || (isRecord(answer) && answer.dismissed))) {
    return { text: 'The user dismissed this question.', dismissed: true }
  }
  const asked = textOf(isRecord(question) ? question.question : question)
  const text = `"${asked}"="${value}"\nYou can now continue with the user's answers in mind.`
  return { text, dismissed: false, value, ...(values && { values }) }
}
