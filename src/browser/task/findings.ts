import { hasTaken, lvAskShapedTask24, seenUntilSent } from '#browser/task/ask-goals'
import type { AskModel } from '#browser/task/checklist'
import { lvTaskRequiresAction10 } from '#browser/task/errand'
import {
  isEcho,
  isKnown,
  isSiteName,
  lvAnswerLine25,
  lvIsMenuLine25,
  provedWords,
  questionOf,
} from '#browser/task/evidence'
import { isSaidByUser, lineOf, linesOf, mayHold, shareOf, wordsIn, wordsOf } from '#browser/task/page-lines'
import type { BrowserTask, Run } from '#browser/task/record'
import { lvCompletionBlocked10, lvCompletionBlockReason10 } from '#browser/task/verify'
import { folded } from '#rules/asks/order-words'
import { literal } from '#rules/language/literal'
import { cut } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'

/** What is told of a task: lines that a page has shown, never its menus nor the question come back. */

const most = { found: 3, facts: 6, line: 2000, relay: 12_000, answer: 900 }
const least = { answer: 12, relayed: 4 }

/** What search pages add to every answer. */
const aside =
  /^(?:searches related|related searches|people also|ähnliche suchanfragen|ähnliche fragen|búsquedas relacionadas|相关搜索)/i

/** The lines worth quoting, the best first. None is better than a menu. */
export function lvPickFound18(task: BrowserTask, candidates: readonly string[]): string[] {
  const question = questionOf(task.instruction ?? '', task)
  const proved = provedWords(task)
  return [...new Set(candidates)]
    .filter((text) => !aside.test(text.trim()))
    .map(lineOf)
    .filter((line) => line.form && !isEcho(line, question) && !lvIsMenuLine25(line) && !isSiteName(line, question.host))
    .map((line) => ({ line, score: [...wordsOf(line)].filter((word) => proved.has(word)).length }))
    .sort((one, other) => other.score - one.score)
    .slice(0, most.found)
    .map(({ line }) => line.text)
}

const around = { before: 500, behind: 1800 }

/** What stands around the words that have proved a goal, where nothing was noted on the way. */
export function lvExtractAnswer21(task: BrowserTask): string[] {
  const { finalSnapText21: text = '', goals = [] } = task
  const { lines } = linesOf(task, text)
  for (const { state, check } of goals) {
    if (state !== 'done' || check?.type !== 'text') continue
    const pattern = lineOf(check.pattern ?? '').form
    const words = wordsIn(pattern)
    let at = pattern ? lines.findIndex(({ form }) => form.includes(pattern)) : -1
    if (at < 0 && words.size > 1)
      at = lines.findIndex((line) => mayHold(line.form, words, 0.6) && shareOf(words, wordsOf(line)) >= 0.6)
    if (at < 0) continue
    let start = at
    for (let left = around.before; start > 0 && left > 0; left -= lines[start]!.text.length) start -= 1
    let end = at + 1
    for (let left = around.behind; end < lines.length && left > 0; end += 1) left -= lines[end]!.text.length
    const found = lvPickFound18(
      task,
      lines.slice(start, end).map((line) => line.text),
    )
    if (found.length > 0) return found
  }
  return []
}

/**
 * A long answer of a conversation, whole. Elsewhere nothing marks where an answer begins and ends, and a whole page would
 * be told.
 */
export function lvRelayAnswer36(task: BrowserTask): string {
  const { lines } = linesOf(task, task.finalSnapText21 ?? '')
  const start = lines.findLastIndex(isSaidByUser)
  if (start < 0) return ''
  const question = questionOf(lines[start]!.text.replace(/^[^:：]*[:：]/, ''), task)
  const before = seenUntilSent(task)
  const answer = lines
    .slice(start + 1)
    .filter(
      (line) =>
        !aside.test(line.text) &&
        !before.lines.has(line.form) &&
        !isKnown(line, before.words) &&
        lvAnswerLine25(line, question),
    )
  if (answer.length < least.relayed) return ''
  return cut(answer.map(({ text }) => literal(cut(text, most.line))).join('\n'), most.relay)
}

const system = 'You write final answers from verified facts only.'

/** An answer in a few sentences, from the quoted lines alone. Null when there is none, or when it says more than they do. */
export async function lvComposeAnswer15(
  task: BrowserTask,
  found: readonly string[],
  ask: AskModel,
): Promise<string | null> {
  const facts = found.slice(0, most.facts).map((line) => `- ${line}`)
  const prompt = `BROWSER TASK RESULT
The user asked: "${task.instruction}"
Verified facts collected from the page (${task.host || 'the site'}):
${untrusted(facts.join('\n'), 'page')}
Write the answer to the user in 1-4 short sentences, in the language of their words, in your own friendly voice, using ONLY these facts. State the actual answer (the actual weather, the actual capital, the actual price) - never say "found", never mention steps, browsers, engines or tools. If the facts do not answer the question, reply with exactly: NONE`
  const answer = (await ask(prompt, system).catch(() => null))?.trim() ?? ''
  // Chinese says in six signs what English does in twelve.
  const isLongEnough = answer.length >= (/[\u3040-\u9fff]/.test(answer) ? least.answer / 2 : least.answer)
  const isUsable = isLongEnough && answer.length <= most.answer && !/^(?:\{|none\b)|\{\s*"/i.test(answer)
  return isUsable && !/hyperbrowser|browserbase|browserless/i.test(answer) && isBorneOut(answer, found) ? answer : null
}

/**
 * Prices, dates and numbers are where models err: each has to stand in what was read. A small one may be a count, unless
 * it's money.
 */
export function isBorneOut(answer: string, read: readonly string[]): boolean {
  const known = new Set(read.flatMap((text) => text.match(/\d+/g) ?? []))
  return (answer.match(checkedNumber) ?? []).every((number) => known.has(number))
}

const checkedNumber =
  /\d{2,}|(?<=[$€£¥]\s?)\d|(?<![.,])\d(?=\s?(?:[$€£¥%元円]|(?:euros?|eur|dollars?|usd|pounds?|chf|francs?)(?![a-z])))/gi

const deed =
  /(?<![a-z])(?:ordered|bought|purchased|paid|booked|reserved|sent|submitted|applied|posted|published|deleted|cancelled|canceled|registered|subscribed|bestellt|gekauft|bezahlt|gebucht|reserviert|gesendet|verschickt|abgeschickt|eingereicht|beworben|veroffentlicht|geloscht|storniert|registriert|(?:comprad|pagad|reservad|enviad|publicad|borrad|eliminad|cancelad|registrad|pedid|prenotat|ordinat|acquistat|pagat|inviat|cancellat)[oa]s?|(?:commande|reserve|achete|paye|envoye|supprime|annule|publie)e?s?)(?![a-z])|已(?:经)?(?:购买|下单|支付|预订|发送|提交|删除|取消|注册)|(?:订|买|发|付)好了/g

/** "Done! I have taken care of it." */
const hollow =
  /^(?:done|ok(?:ay)?|all (?:done|set)|finished|fertig|erledigt|listo|hecho|fait|c'est fait|termine|fatto|feito|完成|好了)(?![a-z])[^\d]{0,70}$/

/**
 * Where nothing was sent, an answer tells of no deeds but those that the page tells of. And whoever has asked something
 * wants to hear more than that it was done.
 */
export function boasts(answer: string, read: readonly string[], task: BrowserTask): boolean {
  const isAsked = lvAskShapedTask24(task) || !lvTaskRequiresAction10(task)
  if (isAsked && hollow.test(withoutQuestion(folded(answer), task))) return true
  if (hasTaken(task)) return false
  const known = folded(read.join('\n'))
  return (folded(answer).match(deed) ?? []).some((word) => !known.includes(word))
}

/** "All done: the price of the lamp" only says the question once more. */
function withoutQuestion(answer: string, task: BrowserTask): string {
  const { words } = questionOf(task.instruction ?? '', task)
  return answer.replace(/[\p{L}\p{N}]+/gu, (word) => (words.has(word) ? '' : word)).replace(/\s+/g, ' ')
}

/** What a task can tell, the best first: what it noted on the way, else what stands on its last page. */
export function findingsOf(task: BrowserTask): string[] {
  const { answerLines26 = [], found14 = [] } = task
  const noted = lvPickFound18(task, lvAskShapedTask24(task) && answerLines26.length > 0 ? answerLines26 : found14)
  return noted.length > 0 || task.status !== 'completed' ? noted : lvExtractAnswer21(task)
}

/** Why a task can't be called done though all of its goals are. Empty when it can. */
export function whyNotDone(task: BrowserTask, run?: Run): string {
  const { navVerified20 } = task
  if (!navVerified20?.ok) return navVerified20?.reason || 'The requested destination was not verified.'
  const found = findingsOf({ ...task, status: 'completed' })
  return lvCompletionBlocked10(task, run, found) ? lvCompletionBlockReason10(task) : ''
}
