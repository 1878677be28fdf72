/** The form that the user wants an answer to have. Only what was asked for is present. */
export interface OutputRules {
  numberOnly?: true
  exactSentences?: number
  maxWords?: number
  oneLine?: true
  jsonOnly?: true
  /** The same as instructions, for asking a model again. */
  rule: string
}

export type OutputCheck = { ok: true } | { ok: false; why: string }

interface Kind {
  /** What the user's message asks for: nothing, the thing itself, or so many of it. */
  asked(text: string): boolean | number
  rule(count: number): string
  /** What is wrong with a reply, to follow "broke a format rule: ". */
  fault(reply: string, count: number): string | false
}

/** An order stands at the start of its clause: "How do I return JSON from Flask?" wants words. */
const wantsJson =
  /\b(?:json only|only json)\b|(?:^|[.,;:!?\n–—-]\s{0,3}|\b(?:and|then|please|just|must|always|only|you to)\s+)(?:(?:return|output)(?: only)? json|respond(?: only)? with json)\b/i
const aboutCode = /\b(?:api|code|endpoint|function|handler|method|program|route|script|server)s?\b/i

type KindName = Exclude<keyof OutputRules, 'rule'>

/** "17 x 23, just the number", and not "just the number of guests" */
const justNumber =
  /(?<!\p{L})(?:just|nur|bloß|s[oó]lo|solamente|juste|seulement|uniquement|solo|soltanto|só|apenas|somente) (?:the|die|das|el|le|il|o) (?:number|result|zahl|ergebnis|número|resultado|nombre|chiffre|résultat|numero|risultato)\s*(?=[.,;!?)]|$)|只要(?:数字|结果)/iu

const kinds: Record<KindName, Kind> = {
  numberOnly: {
    // "I only have his number" and "the only even number" ask for no form.
    asked: (text) =>
      /(?<!\b(?:i|we|he|she|they|it|the|an|my|is|are|was|have|has)\s)\bonly\b[^.?!]{0,30}\bnumber\b|\bnumber only\b/i.test(
        text,
      ) || justNumber.test(text),
    rule: () => 'Answer with ONLY the number — no words, no units, no punctuation beyond the number itself.',
    fault: (reply) => !/^[+-]?\d+(?:\.\d+)?%?$/.test(reply) && 'the reply was not just a number',
  },
  exactSentences: {
    asked(text) {
      const count = sentencesAsked(text, 'exactly') ?? sentencesAsked(text, 'in') ?? 0
      return count <= 10 && count
    },
    rule: (count) => `Use EXACTLY ${sentences(count)}.`,
    fault(reply, count) {
      const found = countSentences85(reply)
      return found !== count && `the reply had ${sentences(found)}, not ${count}`
    },
  },
  maxWords: {
    asked(text) {
      const count = Number(/\b(?:max|maximum|at most|no more than|under) (\d{1,3}) words\b/i.exec(text)?.[1])
      return count >= 3 && count <= 500 && count
    },
    rule: (count) => `Use at most ${count} words.`,
    fault(reply, count) {
      const found = reply.split(/\s+/).length
      return found > count && `the reply had ${found} words, over the ${count}-word limit`
    },
  },
  oneLine: {
    asked: (text) => /\bin one line\b(?! of\b)|\bone[ -]line (?:answer|reply|response)\b/i.test(text),
    rule: () => 'Reply in ONE line only — no line breaks.',
    fault: (reply) => reply.includes('\n') && 'the reply had line breaks',
  },
  jsonOnly: {
    asked: (text) => wantsJson.test(text) && !aboutCode.test(text),
    rule: () => 'Output ONLY valid JSON — no prose, no code fences.',
    fault: (reply) => !isJson(reply) && 'the reply was not valid JSON only',
  },
}

const kindNames = Object.keys(kinds) as KindName[]

export function constraints85(text: string): OutputRules | null {
  const wishes = kindNames.map((name) => [name, kinds[name].asked(text)] as const).filter(([, wish]) => wish)
  if (wishes.length === 0) return null
  const rule = wishes.map(([name, wish]) => kinds[name].rule(Number(wish))).join(' ')
  return { ...Object.fromEntries(wishes), rule }
}

export function validate85(answer: string, rules: OutputRules): OutputCheck {
  const reply = answer.trim()
  if (!reply) return { ok: false, why: 'the reply was empty' }
  // A number and JSON have a form of their own, which leaves nothing to the other rules.
  const alone = (['numberOnly', 'jsonOnly'] as const).find((name) => rules[name])
  for (const name of alone ? [alone] : kindNames) {
    const why = rules[name] && kinds[name].fault(reply, Number(rules[name]))
    if (why) return { ok: false, why }
  }
  return { ok: true }
}

/**
 * The number that a short reply gives in a sentence, for a user who wants nothing else. Null where it could be another
 * one: "6 times 7 is 42" has three, and "3,5" is no thousands.
 */
export function onlyNumberIn(answer: string): string | null {
  const reply = answer.trim().replaceAll('−', '-')
  const [number, ...others] = reply.match(/(?:(?<!\w)[+-])?\d+(?:,\d+)*(?:\.\d+)?/g) ?? []
  if (!number || others.length > 0 || answer.trim().length > 120) return null
  if (!number.includes(',')) return number
  return /^[+-]?\d{1,3}(?:,\d{3})+(?:\.\d+)?$/.test(number) ? number.replaceAll(',', '') : null
}

export function countSentences85(text: string): number {
  const pieces = text.replace(/\s+/g, ' ').match(/[^.?!]+(?:[.?!]+|$)/g) ?? []
  return pieces.filter((piece) => /[\p{L}\p{N}]/u.test(piece)).length
}

function sentences(count: number): string {
  return `${count} ${count === 1 ? 'sentence' : 'sentences'}`
}

const numbers = ['one', 'two', 'three', 'four', 'five']

function sentencesAsked(text: string, lead: 'exactly' | 'in'): number | undefined {
  const count = new RegExp(
    `(?<!\\bhow many\\b[^.,;:?!]{0,60})\\b${lead} (${numbers.join('|')}|\\d{1,2}) sentences?\\b`,
    'i',
  ).exec(text)?.[1]
  return count ? numbers.indexOf(count.toLowerCase()) + 1 || Number(count) : undefined
}

/** One fence around it is forgiven. */
function isJson(reply: string): boolean {
  try {
    JSON.parse(reply.replace(/^```(?:json)?\s*/i, '').replace(/\s*```$/, ''))
    return true
  } catch {
    return false
  }
}
