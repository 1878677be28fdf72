import { lvAskWaitForChat76, lvCodeWaitForChat74 } from '#browser/task/latest'
import { late } from '#core/late'
import { bare, folded } from '#rules/asks/order-words'
import { listed } from '#rules/phrases'
import type { Situation } from '#understand/prompt'
import type { Understanding } from '#wishes/intents'

type Answer = Pick<Understanding, 'askAnswer' | 'askChoice' | 'code'>

const longest = 200

/** Whoever asks back, or gives another order, has not answered. */
const asks =
  /[?？]\s*$|^(?:what|why|who|when|where|how|which|is|are|do|does|did|can|could|would|was|warum|wieso|wer|wann|wo|wie|welche[rsn]?|ist|sind|kannst|que|por que|quien|cuando|donde|como|cual|puedes|qui|quand|pourquoi|comment|quel|quelle)(?!\w)|什么|甚麼|为什么|為什麼|怎么|怎麼|吗|嗎/
const orders = new RegExp(
  `^(?:${listed(
    `stop, cancel, abort, close, hide, open, show, go to, go back, scroll, search, look up, tell me, explain, remind, write, translate, summari[sz]e, never ?mind, forget, wait, later,
    stopp, abbrechen, brich, schliess\\w*, offne\\w*, zeig\\w*, geh, such\\w*, sag, erklar\\w*, erinner\\w*, schreib\\w*, ubersetz\\w*, vergiss, warte?, spater, lass,
    para, deten\\w*, cancel\\w*, cierra, abre, muestra\\w*, busca, dime, explica\\w*, recuerda\\w*, escribe, traduce, olvida\\w*, espera,
    arrete, annule, ferme, ouvre, montre, cherche, dis, explique, ecris, traduis, oublie, attends`,
  ).join('|')})(?!\\w)|^(?:停|取消|关闭|關閉|打开|打開|搜索|告诉|告訴|提醒|翻译|翻譯|算了|等)`,
)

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
  if (files.length === 0 && (isAwaited || late.lvCodeWaitMarker107?.())) {
    const found = codeIn(text.trim(), isAwaited)
    if (found) return { code: found }
    if (isAwaited && text.length <= longest && noCode.test(folded(text))) return { askAnswer: text.trim() }
  }
  const ask = lvAskWaitForChat76(chat.id)?.ask76
  if (!ask || files.length > 0 || !text.trim()) return null
  const said = bare(text, true)
  const choice = ask.choices.find(({ label }) => bare(label, true) === said)
  if (choice) return { askAnswer: '', askChoice: choice.id }
  const isFirst = chat.messages.filter(({ role, ts }) => role === 'user' && ts > ask.at).length <= 1
  const isPlain = isFirst && ask.choices.length === 0 && text.trim().length <= longest && !orders.test(said)
  return isPlain && !isAsking(text) && !isCourtesy(text) ? { askAnswer: text.trim(), askChoice: null } : null
}

/** No model has told what the message means. While a task waits, an answer to it is the likeliest. */
export function likelyAnswer({ text, chat }: Situation): Answer | null {
  const isOther = !lvAskWaitForChat76(chat.id) || isAsking(text) || orders.test(bare(text, true))
  return isOther ? null : { askAnswer: text.trim(), askChoice: null }
}

/** Said in passing: it tells nothing that somebody could have asked for. */
const isCourtesy = (text: string) =>
  /^(?:thanks?|thank you|thx|danke|gracias|merci|grazie|ok|okay|hi|hello|hallo|hola|cool|great|super|谢谢|好的|你好)(?: .{0,12})?$/.test(
    folded(text)
      .replace(/[.!。！,]+/g, '')
      .trim(),
  )

const isAsking = (text: string) => asks.test(folded(text).replace(/^[¿¡\s]+/, ''))
