import { wholeTime } from '#rules/asks/reminder-asks'
import { oneLine } from '#rules/text'

/** What comes at no hour: when the app is opened, or when the user has been quiet for so long. */
export interface EventAsk {
  /**
   * Minutes exist only for the idle case, and are never 0, since eventIn passes over a span that
   * yields none.
   */
  args: { on: 'startup' } | { on: 'idle'; after_minutes: number }
  /** What is said beside it. */
  rest: string
}

const app =
  "(?:(?:the |this |your |die |diese |la |esta |l[’']|cette |o )?(?:app|application|aplicación|applicazione|aplicativo)|vexora|you|this|dich)"
/**
 * The checks for neighbouring letters keep a phrase from matching inside a longer word. The
 * Chinese branch stands outside them because Chinese has no spaces: in 每次打开应用时提醒我喝水 the request
 * follows at once, and the check would refuse it.
 */
const starts = new RegExp(
  `(?<!\\p{L})(?:${[
    `(?:when|whenever|each time|every time|as soon as|once) (?:i|we) (?:open|start|launch|come back to|load) ${app}(?: again| up)?`,
    `(?:when|whenever|each time|every time|as soon as) ${app} (?:opens|starts|is opened|is started|loads)`,
    `(?:on|at) (?:app )?start-?up|on app start|on opening ${app}`,
    `(?:wenn|sobald|immer wenn|jedes mal,? wenn) ich ${app} (?:wieder )?(?:öffne|starte|aufmache)`,
    `(?:wenn|sobald|immer wenn|jedes mal,? wenn) ${app} (?:startet|aufgeht|geöffnet wird)|beim (?:öffnen|start|starten)(?: der app| von vexora)?`,
    `(?:cuando|cada vez que) (?:abra|abro|inicie) ${app}|al (?:abrir|iniciar) ${app}`,
    `(?:quand|chaque fois que|dès que) j['’]ouvre ${app}|à l['’]ouverture de ${app}`,
    `(?:quando|ogni volta che) apro ${app}|all['’]apertura del${app}|(?:quando|sempre que) (?:eu )?(?:abrir|abro) ${app}`,
  ].join('|')})(?!\\p{L})|(?:每次)?打开(?:这个|本)?应用(?:时|的时候)`,
  'iu',
)

/**
 * The amount must be digits or one of the listed words for one or a half, directly before the
 * unit.
 */
const span =
  "(?<span>(?:\\d+|an?|half an|einer?|eine halbe|una?|media|une|une demi-|un’|un')\\s?(?:minutes?|mins?|hours?|minuten?|stunden?|minutos?|horas?|heures?|minuti|or[ae]))"
/**
 * These stay separate expressions because each holds the named group "span". Joined into one, the
 * name would repeat, which engines without support for duplicate group names reject as a syntax
 * error.
 */
const quiets = [
  `(?:when|whenever|if|once) i(?:['’]ve| have) been (?:quiet|silent|idle|away|inactive) (?:for )?${span}`,
  `(?:when|whenever|if|once) i(?: have not|['’]ve not| haven['’]t) (?:said|written|typed|done) (?:anything |something )?(?:for |in )${span}`,
  `after ${span} (?:of |without )(?:silence|quiet|idling|inactivity|a word|a message)`,
  `(?:wenn|sobald|falls) ich (?:seit )?${span} (?:lang )?(?:still|ruhig|untätig|inaktiv|weg|nichts (?:gesagt|geschrieben|getippt|gemacht))(?: (?:bin|war|habe|hab))?`,
  `nach ${span} (?:stille|ruhe|untätigkeit|pause)`,
  `(?:cuando|si) lleve ${span} (?:sin escribir|sin decir nada|callad[oa]|inactiv[oa])`,
  `(?:tras|después de) ${span} de (?:silencio|inactividad)`,
  `(?:quand|si) je n['’]ai rien (?:écrit|dit) (?:depuis|pendant) ${span}`,
  `après ${span} (?:de silence|d['’]inactivité)`,
].map((pattern) => new RegExp(`(?<!\\p{L})(?:${pattern})(?!\\p{L})`, 'iu'))

/** Each of those names one. To get them all ready takes a while, which other messages shouldn't wait for. */
const anySpan = new RegExp(span, 'iu')

/** Null where a message names no such moment. */
export function eventIn(text: string): EventAsk | null {
  // Opening the app is looked for first, so a message that names both moments gives startup, and
  // the words about quiet stay in the rest.
  const start = starts.exec(text)
  if (start) return { args: { on: 'startup' }, rest: without(text, start) }
  // Every pattern in quiets contains a span, so a text without one can't match any of them and
  // nothing is lost by leaving here.
  if (!anySpan.test(text)) return null
  for (const pattern of quiets) {
    const found = pattern.exec(text)
    // wholeTime turns the words of the span into minutes from now, "an hour" into 60. If it can't
    // read them, or the result is 0, the loop goes on to the next pattern.
    const minutes = found && wholeTime(found.groups?.span ?? '')?.said.fromNow
    if (found && minutes) return { args: { on: 'idle', after_minutes: minutes }, rest: without(text, found) }
  }
  return null
}

const without = (text: string, { 0: found, index }: RegExpExecArray) =>
  oneLine(`${text.slice(0, index)} ${text.slice(index + found.length)}`).replace(/^[\s,，]+|[\s,，]+$/g, '')
