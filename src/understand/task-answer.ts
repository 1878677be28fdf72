import { lvAskWaitForChat76, lvCodeWaitForChat74, signInWaitIn } from '#browser/task/latest'
import { heldByUserIn } from '#browser/task/runs'
import { late } from '#core/late'
import { bare, folded } from '#rules/asks/order-words'
import { mayBeLogin } from '#rules/safety/told-secrets'
import type { Situation } from '#understand/prompt'
import { handsBack, saysThanks, saysThanksAlone, wantsWords } from '#wishes/answers'
import type { Understanding } from '#wishes/intents'
import { type Mark, said } from '#wishes/said'

type Answer = Pick<Understanding, 'askAnswer' | 'askChoice' | 'code'>

const longest = 200

/** What begins like this is another order, and no answer. */
const orders: readonly Mark[] = [
  ...(['quit', 'drop', 'open', 'show', 'search', 'read', 'words', 'remind', 'alarm', 'keep', 'know', 'later'] as const),
]
const isOther = (text: string) => {
  const first = said(text).pieces.find(({ marks }) => !marks.has('end') && !marks.has('please'))
  return wantsWords(text) || orders.some((mark) => first?.marks.has(mark))
}

/** In the chat that waits, a code may stand in a sentence: "it says 482 913". Elsewhere it stands alone. */
const code = {
  alone: /^[\d\s-]+$/,
  inWords: /^[^\d?？]{0,50}((?:[A-Z]-)?\d[\d -]{2,10}\d)[^\d?？]{0,30}$/,
  mixed: /^[A-Z\d]{5,10}$/,
}

function codeIn(text: string, isAwaitedHere: boolean): string {
  const [, found = ''] = code.inWords.exec(text) ?? []
  const digits = found.replace(/[\s-]/g, '')
  if (digits.length >= 4 && digits.length <= 9 && (isAwaitedHere || code.alone.test(text))) return digits
  return isAwaitedHere && code.mixed.test(text) && /\d/.test(text) ? text : ''
}

/** The code that was to come has not: the page can send another. */
const noCode =
  /(?:send|resend|get|request).{0,20}(?:again|another|new|code)|(?:did ?n'?t|not|never|nothing|no code).{0,20}(?:come|came|arriv|receiv|get|got|code)|(?:no code|noch ?mal|erneut|neuen code|kein(?:en)? code|nichts (?:an)?gekommen|nicht (?:an)?gekommen|nicht erhalten|kommt nicht|kommt nichts)|no (?:me )?(?:ha )?lleg|otra vez|reenvia|otro codigo|没收到|沒收到|没有收到|重新发|重发|再发/

/**
 * What the user says to the question of a task in the browser. A plain answer is taken at its word, since a model on the
 * user's own machine may need a minute to say the same. Null where it may mean something else.
 */
export function answerToTask(now: Situation): Answer | null {
  const { text, chat, files } = now
  const isAwaited = Boolean(lvCodeWaitForChat74(chat.id))
  const isAtSignIn = files.length === 0 && signInWaitIn(chat.id) !== null
  if (isAtSignIn && mayBeLogin(text)) return { askAnswer: text.trim() }
  if (files.length === 0 && (isAwaited || isAtSignIn || late.lvCodeWaitMarker107?.())) {
    const found = codeIn(text.trim(), isAwaited)
    if (found) return { code: found }
    if (isAwaited && text.length <= longest && noCode.test(folded(text))) return { askAnswer: text.trim() }
  }
  const ask = lvAskWaitForChat76(chat.id)?.ask76
  if (!ask && files.length === 0 && handsBack(text) && heldByUserIn(chat.id)) return { askAnswer: text.trim() }
  if (!ask || files.length > 0 || !text.trim()) return null
  const choice = ask.choices.find(({ label }) => bare(label, true) === bare(text, true))
  if (choice) return { askAnswer: '', askChoice: choice.id }
  const isFirst = chat.messages.filter(({ role, ts }) => role === 'user' && ts > ask.at).length <= 1
  const isPlain = isFirst && ask.choices.length === 0 && text.trim().length <= longest
  return isPlain && !isOther(text) && !saysThanks(text) ? { askAnswer: text.trim(), askChoice: null } : null
}

/** No model has told what the message means. While a task waits, an answer to it is the likeliest. */
export function likelyAnswer({ text, chat }: Situation): Answer | null {
  return !lvAskWaitForChat76(chat.id) || isOther(text) || saysThanksAlone(text)
    ? null
    : { askAnswer: text.trim(), askChoice: null }
}
