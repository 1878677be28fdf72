import { isRecord } from '#core/readers'
import { cut, textOf } from '#rules/text'

declare module '#core/records' {
  interface Message {
    options104?: ReplyOptions
  }
}

export interface ReplyOptions {
  options: ReplyOption[]
}

export interface ReplyOption {
  label: string
  /** What a tap sends, exactly. */
  text: string
  /** What it then stands for, so that nobody has to read it. */
  order?: unknown
  /** The words that ordered it: the label is no message, and tells nothing of it. */
  said?: string
  /** The message only asks for a yes, and this is what it means. */
  isYes?: boolean
}

/** The part to put on the message; a message whose options are all unusable is posted without any. */
export type OptionsResult =
  { options104: ReplyOptions; error?: undefined } | { options104?: undefined; error: 'no-options' }

export const MAX_OPTIONS104 = 5
export const MAX_LABEL104 = 60
export const MAX_TEXT104 = 500

/** Takes whatever a producer or a model gives as options. */
export function createOptions104(raw: unknown): OptionsResult {
  const entries = Array.isArray(raw) ? raw : []
  const options = entries.flatMap(readOption).slice(0, MAX_OPTIONS104)
  return options.length > 0 ? { options104: { options } } : { error: 'no-options' }
}

function readOption(raw: unknown): ReplyOption[] {
  if (!isRecord(raw)) return []
  const text = cut(textOf(raw.text ?? raw.label).trim(), MAX_TEXT104)
  const label = cut((textOf(raw.label) || text).trim(), MAX_LABEL104)
  if (!text) return []
  const said = textOf(raw.said).trim()
  const meaning = {
    ...(isRecord(raw.order) && { order: raw.order }),
    ...(said && { said }),
    ...(raw.isYes === true && { isYes: true }),
  }
  return [{ label: label || text, text, ...meaning }]
}
