import {
  hasSubmitted,
  hasTaken,
  lvAskActionGoal25,
  lvAskAnswerGoal26,
  lvAskGoal24,
  lvAskShapedTask24,
  lvNavPrecursor24,
  lvSent28,
  lvUiPrecursor23,
  seenUntilSent,
} from '#browser/task/ask-goals'
import { lvTaskRequiresAction10 } from '#browser/task/errand'
import {
  isNewWord,
  isSaidByUser,
  lineOf,
  linesOf,
  mayHold,
  type PageLine,
  plainOf,
  shareOf,
  wordsIn,
  wordsOf,
} from '#browser/task/page-lines'
import type { BrowserTask, Run, Snapshot, TaskGoal } from '#browser/task/record'
import { anyOf, escapePattern, listed } from '#rules/phrases'
import { cut } from '#rules/text'

/**
 * Which lines of a page are an answer. Beside it stand the question itself, menus, hints about keys, "thinking…" and the
 * name of the site; none of these may be taken for one.
 */

/** On buttons of the app itself, which may stand around a page. */
const ownControls = 'open browser, take control, done, close, back, home, send, reply, ask anything'
const menu = `new chat, new voice chat, new conversation, chat history, settings, sign up, log out, log in, sign in, profile, help, feedback, upgrade, pricing, privacy, terms, cookie, cookies,
  accept, decline, got it, voice chat, search history, new thread, new message, inbox, compose, menu, ctrl, cmd, shift, alt, option, enter, esc, tab, new, search,
  neuer chat, einstellungen, registrieren, anmelden, abmelden, profil, hilfe, preise, datenschutz, impressum, agb, akzeptieren, ablehnen, suche, suchen, startseite, verlauf, strg,
  nuevo chat, configuracion, ajustes, registrarse, iniciar sesion, cerrar sesion, perfil, ayuda, precios, privacidad, terminos, aceptar, rechazar, buscar, inicio, historial,
  新聊天, 新对话, 设置, 注册, 登录, 退出, 帮助, 反馈, 隐私, 条款, 接受, 拒绝, 搜索, 首页, 历史记录, 菜单`

function inMenu(words: string): RegExp {
  const longestFirst = listed(words).sort((one, other) => other.length - one.length)
  return new RegExp(`(?<![^ ])(?:${longestFirst.map(escapePattern).join('|')})(?![^ ])`, 'g')
}

const menus = { full: inMenu(`${menu}, ${ownControls}`), page: inMenu(menu) }
const content = /[\p{L}\p{M}\p{N}]{3}|[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Thai}]/u

/** "1 2 3": pages to choose from. */
const isPager = (form: string) =>
  /^\d+(?: \d+)+$/.test(form) &&
  form.split(' ').every((number, place, all) => place === 0 || Number(number) === Number(all[place - 1]) + 1)

/** Nothing is left of the line when all that stands in menus is taken away. */
export function lvIsMenuLine25(line: PageLine, vocabulary: keyof typeof menus = 'full'): boolean {
  const plain = plainOf(line)
  if (isPager(line.form)) return true
  // A price or a time.
  if (/^[\d .]*\d[\d .]*\d$/.test(plain)) return false
  return !content.test(plain) || !content.test(plain.replace(menus[vocabulary], ''))
}

/** What somebody asked, and where: prepared once for all lines of a page. */
export interface Question {
  words: ReadonlySet<string>
  form: string
  host: string
  /** A yes or no is wanted, and nobody has written these words into the page: there they are the answer. */
  isWhether?: boolean
}

const whether =
  /(?<![a-z])(?:whether|(?:tell me|check|see|know|find out|look) if|ob|dime si|averigua si|mira si|dis-moi si|dimmi se)(?![a-z])|是否|吗|有没有/
/** A heading has fewer. */
const sentence = { words: 4, signs: 5 }

const isSentence = ({ form }: PageLine) =>
  form.split(' ').length >= sentence.words || (/\p{scx=Han}/u.test(form) && form.length >= sentence.signs)

export function questionOf(text: string, task: BrowserTask): Question {
  const { host = '' } = task
  const { form } = lineOf(text)
  return {
    words: wordsIn(form),
    form: form.replace(/[\s.?!？。]+$/, ''),
    host: host.toLowerCase().replace(/^www\./, ''),
    isWhether: !hasTaken(task) && whether.test(form),
  }
}

const shortLine = 160
const working =
  /preparing|generating|thinking|typing|loading|please wait|working on it|denkt nach|ladt|wird (?:geladen|erstellt)|bitte warten|schreibt|cargando|pensando|generando|escribiendo|espera|加载|載入|思考中|生成中|请稍候|正在/
const failing =
  /went wrong|try again|an error|network error|(?:rate|message|usage) limit|too many requests|(?:log|sign) in to|not available|fehler|erneut versuchen|versuche? es|melde dich an|algo salio mal|intentalo|inicia sesion|出错|错误|重试|请登录/
const clock =
  /^(?:today|heute|hoy|今天)?[\s,]*\d{1,2}[:.]\d{2}(?: ?[ap]\.?m\.?| uhr)?$|^(?:just now|now|gerade eben|ahora|刚刚)$|^\d+ ?(?:s|sec|min|m|h)\w*(?: ago)?$/
const asksTime = anyOf('when, time, long, wann, uhr, zeit, lange, cuando, hora, tiempo, 时间, 几点, 多久')

/** The question come back: nearly all of its words, and nothing that tells more. */
export function isEcho(line: PageLine, { words, form, isWhether }: Question): boolean {
  const own = wordsOf(line)
  if (own.size < 2 || shareOf(own, words) < 0.8) return false
  // "The capital of France is Paris" has all words of the question, and the answer too.
  return (
    isSaidByUser(line) ||
    /[?？]\s*$/.test(line.form) ||
    (form !== '' && line.form.includes(form)) ||
    !((isWhether && isSentence(line)) || [...own].some((word) => isNewWord(word, words)))
  )
}

export function isSiteName(line: PageLine, host: string): boolean {
  const name = plainOf(line).replace(/ /g, '')
  return host !== '' && [host, `www.${host}`, host.split('.')[0]].some((one) => one === name)
}

export function lvAnswerLine25(line: PageLine, question: Question, isFirst = false): boolean {
  const { form } = line
  const { words, host } = question
  if (form.length < 3 && !content.test(form)) return false
  if (form.length < shortLine && (working.test(form) || failing.test(form))) return false
  if (clock.test(form) && !asksTime.test(question.form)) return false
  if (isEcho(line, question)) return false
  if (isFirst && host && plainOf(line).includes(host.split('.')[0]!)) return false
  if (isSiteName(line, host) || lvIsMenuLine25(line)) return false
  return /\d/.test(form) || [...wordsOf(line)].some((word) => isNewWord(word, words))
}

/** Words that stood on a page and proved something. */
export const provedWords = ({ goals = [] }: BrowserTask) =>
  wordsIn(
    goals
      .map(({ state, check }) => (state === 'done' && check?.type === 'text' && lineOf(check.pattern ?? '').form) || '')
      .join(' '),
  )

/** Only the user's question coming back, without a word that a page has proved. */
export function lvFoundEcho19(task: BrowserTask, line: string): boolean {
  const question = questionOf(task.instruction ?? '', task)
  const said = lineOf(line)
  const proved = provedWords(task)
  return isEcho(said, question) && ![...wordsOf(said)].some((word) => proved.has(word) && !question.words.has(word))
}

/** Whether a line may be told as something that was found. */
export function lvFoundLineOK25(task: BrowserTask, line: string): boolean {
  const said = lineOf(line)
  const { host } = questionOf('', task)
  return said.form !== '' && !lvIsMenuLine25(said, 'page') && !lvFoundEcho19(task, line) && !isSiteName(said, host)
}

const most = { lines: 3, characters: 140 }

const putting = anyOf(
  'ask, tell, say, answer, question, find out, search, reply, respond, frage, frag, suche, pregunta, busca, 问, 搜索',
)

/** What was asked of the page: as it was typed, or as the plan has it. */
function askedOf({ goals = [] }: BrowserTask, { performed }: Run): string {
  const typed = performed.findLast(({ kind, text }) => kind === 'type' && text)?.text
  return (
    typed ??
    goals.find(({ desc, check }) => check?.type === 'text' && check.pattern && putting.test(lineOf(desc).form))?.check
      ?.pattern ??
    ''
  )
}

/**
 * The lines that answer what was asked of the page: they have come since, and say something that the question doesn't.
 * Three at most. None as long as the question is only being written.
 */
export function lvAnswerPresent23(
  task: BrowserTask,
  run: Run,
  { text }: Pick<Snapshot, 'text'>,
  owner: object = task,
): string[] {
  if (!text || !lvAskShapedTask24(task)) return []
  const question = questionOf(askedOf(task, run), task)
  if (question.words.size === 0) return []
  const { lines } = linesOf(owner, text)
  const shown = lines.filter(
    (line) => mayHold(line.form, question.words, 0.8) && shareOf(question.words, wordsOf(line)) >= 0.8,
  )
  const hasSent = hasSubmitted(run) || Object.values(run.detUsed).length > 0
  if (shown.length === 0 || !(hasSent || shown.some(isSaidByUser))) return []
  const before = seenUntilSent(task)
  const answers: string[] = []
  for (const [place, line] of lines.entries()) {
    // In a conversation the question has more words than a plan has for it.
    if (isSaidByUser(line) && shown.includes(line)) continue
    if (before.lines.has(line.form) || isKnown(line, before.words) || !lvAnswerLine25(line, question, place === 0))
      continue
    answers.push(cut(line.text, most.characters))
    if (answers.length === most.lines) break
  }
  return answers
}

/**
 * What was typed is the user's question itself, and not only words to search for: a list of lamps is no answer to what
 * one of them costs.
 */
export function isAskedThere(task: BrowserTask, run: Run, page: Snapshot): boolean {
  const typed = questionOf(askedOf(task, run), task).words
  const isSaid = linesOf(page, page.text).lines.some(
    (line) => isSaidByUser(line) && mayHold(line.form, typed, 0.8) && shareOf(typed, wordsOf(line)) >= 0.8,
  )
  return isSaid || (typed.size > 2 && shareOf(questionOf(task.instruction ?? '', task).words, typed) >= 0.5)
}

/** All of its words had been there before: part of the page, not of an answer. */
export function isKnown(line: PageLine, known: ReadonlySet<string>): boolean {
  const words = wordsOf(line)
  return known.size > 0 && words.size > 0 && shareOf(words, known) === 1
}

/** The goals that an answer proves along with itself: all the steps that only led to it. */
export function goalsWithAnswer(task: BrowserTask): TaskGoal[] {
  const { goals = [] } = task
  const lastText = goals.findLast(({ check }) => check?.type === 'text')
  return goals.filter((goal) => {
    const { type } = goal.check ?? { type: 'none' }
    const isText = type === 'text'
    // No answer orders, sends or signs in, nor is it about what was only wanted later.
    if (
      goal.state === 'done' ||
      goal.after !== undefined ||
      !(isText || type === 'none' || lvNavPrecursor24(goal, task))
    )
      return false
    if (lvTaskRequiresAction10({ instruction: goal.desc }) && !putting.test(lineOf(goal.desc).form)) return false
    const { form } = lineOf(goal.desc)
    return (
      lvAskAnswerGoal26(goal, task) ||
      goal === lastText ||
      (isText && (putting.test(form) || locating.test(form))) ||
      lvUiPrecursor23(goal) ||
      lvNavPrecursor24(goal, task)
    )
  })
}

const locating = anyOf('locate, find, identify, finde, encuentra, 找到')

/**
 * The goals that count as done though the last page has no answer to what was sent there. Where nothing was sent, the
 * answer was read off a page, and its own words have proved it.
 */
export function lvAskGate25(task: BrowserTask, run: Run): TaskGoal[] {
  if (!lvAskShapedTask24(task) || !task.finalSnapText21 || !lvSent28(task, run)) return []
  const done = (task.goals ?? []).filter((goal) => goal.state === 'done' && lvAskAnswerGoal26(goal, task))
  const isAnswered =
    done.length === 0 ||
    (task.found14 ?? []).some((line) => lvFoundLineOK25(task, line)) ||
    lvAnswerPresent23(task, run, { text: task.finalSnapText21 }).length > 0
  return isAnswered ? [] : done
}

/** What isn't confirmed, as the user would call it. */
export function lvUnmetNames24(task: BrowserTask): string[] {
  const open = (task.goals ?? []).filter(({ state }) => state !== 'done')
  const isAim = (goal: TaskGoal) =>
    lvAskGoal24(goal, task) ||
    (lvAskShapedTask24(task) && lvAskActionGoal25(goal, task)) ||
    lvAskAnswerGoal26(goal, task)
  const others = open.filter((goal) => !isAim(goal) && !lvNavPrecursor24(goal, task) && !lvUiPrecursor23(goal))
  const names = [...(open.some(isAim) ? ['the answer to your question'] : []), ...others.map(({ desc }) => desc)]
  return names.length > 0 ? names : open.map(({ desc }) => desc)
}
