import { lineOf, linesOf } from '#browser/task/page-lines'
import type { BrowserTask, PlannedStep, Run, Snapshot } from '#browser/task/task-record'
import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { cookieWall } from '#rules/pages/cookie-walls'
import { plain } from '#rules/pages/site-words'
import { listed } from '#rules/phrases'
import { cut, oneLine } from '#rules/text'
import type { PageElement } from '#rules/wire/live-view-routes'

/** What is done in a page without asking a planner: a screen in the way is passed, and a question typed while it is silent. */

export interface Gate {
  el: PageElement
  label: string
  kind: 'cookies' | 'gate'
}

export const lvNormLbl10 = plain

const labels = (words: string) => new Set(listed(words))

/** Each leaves all as it is, also where something is asked. */
const postpones = listed(
  `close, dismiss, skip, skip tutorial, skip introduction, not now, maybe later, schliessen, uberspringen, jetzt nicht, spater, cerrar, omitir, ahora no, mas tarde, 关闭, 跳过, 以后再说, 暂不`,
)
/** Each only leads on. */
const LV_SAFE_FWD10 = new Set([
  ...postpones,
  ...listed(`continue, continue to app, continue to chat, next, got it, okay, ok, start chatting, open app, go to app, finish, done, get started, no thanks, continue as guest,
  weiter, verstanden, nein danke, los geht's, als gast fortfahren, continuar, siguiente, entendido, no gracias, continuar como invitado, 继续, 下一步, 知道了, 我知道了, 开始使用`),
])
/** What answers a question, or agrees to what stands there, is nothing that leads on. */
const asksSomething =
  /[?？]|(?:you|du|sie|vous|tu) (?:also )?(?:agree|accept|akzeptier|stimm|willig|accept)|(?:akzeptier|stimm|willig)\w* (?:du|sie)|aceptas|acepta |accetti|同意/

/** Money, contracts and tracking: a harmless label may then stand for a yes to them. */
const LV_FUNNEL10 =
  /free trial|trial ends|automatically renew|auto-?renew|per month|per year|billed|recurring|credit card|payment method|legally binding|binding agreement|waiver|arbitration|personali[sz]ed ads|cross-site tracking|sell or share|share data with partners|marketing consent|probeabo|probezeit|kostenlos testen|verlangert sich|pro monat|pro jahr|im monat|kreditkarte|zahlungsmethode|zahlungsart|rechtsverbindlich|personalisierte werbung|prueba gratuita|prueba gratis|se renueva|al mes|por mes|al ano|tarjeta de credito|metodo de pago|vinculante|anuncios personalizados|免费试用|自动续费|自动续订|每月|每年|信用卡|支付方式|付款方式|具有法律约束力|个性化广告/

const welcomes =
  /welcome|get started|how it works|introducing|before you (?:begin|start)|willkommen|so funktioniert|erste schritte|bienvenid|como funciona|欢迎|使用指南|新手/
const mostElements = 8

const typedInto = ({ tag, type = '', role = '' }: PageElement) =>
  tag === 'textarea' ||
  role === 'textbox' ||
  (tag === 'input' && !/^(?:checkbox|radio|button|submit|hidden|file|image|reset)$/.test(type))
const chosenFrom = ({ tag, type = '' }: PageElement) => tag === 'select' || /^(?:checkbox|radio)$/.test(type)

/** The control that leads past a screen in the way, where the screen itself shows that it harms nobody. */
export function lvAutoGate5(page?: Snapshot | null): Gate | null {
  if (!page?.elements) return null
  const { form, lines } = linesOf(page, page.text)
  const pressed = page.elements.filter(({ interactable, disabled }) => interactable !== false && !disabled)
  const gate = (el: PageElement | undefined, kind: Gate['kind']) => (el ? { el, label: el.text, kind } : null)
  const wall = cookieWall(page)
  if (wall) return gate(wall.refusal, 'cookies')
  if (page.elements.some((element) => typedInto(element) || chosenFrom(element))) return null
  const isOrder = asksSomething.test(form) || lines.some(({ text }) => bindingOf(text))
  const leadsOn = isOrder ? new Set(postpones) : LV_SAFE_FWD10
  const onward = pressed.filter(({ text }) => leadsOn.has(lvNormLbl10(text)))
  if (onward.length !== 1 || LV_FUNNEL10.test(form) || sumIn(page.text) || leadsToMore(onward[0]!, form)) return null
  return page.elements.length <= mostElements || welcomes.test(form) ? gate(onward[0], 'gate') : null
}

const turnsPage = labels('next, continue, weiter, siguiente, continuar, 下一步, 继续')
const numbered = /(?<![a-z])(?:page|seite|pagina|pag\.?)\s*\d|\d\s*(?:of|von|de|\/)\s*\d|第\s*\d+\s*页/

/** "Next" below a list is no screen in the way: what stands there would never be read. */
function leadsToMore({ tag, text, href }: PageElement, form: string): boolean {
  return turnsPage.has(lvNormLbl10(text)) && !welcomes.test(form) && (numbered.test(form) || (tag === 'a' && !!href))
}

const asQuestion = (word = '', rest = '') => `${word[0]?.toUpperCase()}${word.slice(1)} ${oneLine(rest)}?`
const asWish = (thing = '') => `Give me ${oneLine(thing)}`
const asIs = (text = '') => oneLine(text)
const end = '[.?!。？！]?\\s*$'
const questionWord = 'what|who|when|where|why|how|which'

/** Where the text to type stands in an instruction. The first that fits gives it. */
const wanted: [RegExp, (...parts: string[]) => string][] = [
  [
    /"([^"]{3,200})"|[“„]([^“”„]{2,200})[“”]|«([^»]{3,200})»|「([^」]{2,200})」/,
    (...parts) => parts.find(Boolean) ?? '',
  ],
  // Not from one apostrophe to the next, as in "what's on today's menu".
  [/(?<!\w)'([^']{3,200})'(?!\w)/, (text) => text ?? ''],
  [new RegExp(`\\bask (?:it|them|the chat|the ai),? (${questionWord})\\s+(.+?)${end}`, 'is'), asQuestion],
  [new RegExp(`\\bask (?:it|them) for (.+?)${end}`, 'is'), asWish],
  [/\bask for (.+?)(?:[.!?](?:\s|$)|$)/is, asWish],
]
const fromGoal = new RegExp(
  `\\bask (?:the chat|it),? (${questionWord})\\s+(.+?)(?: and (?:submit|send|verify)\\b.*)?${end}`,
  'is',
)
const toType: [RegExp, (...parts: string[]) => string][] = [
  [new RegExp(`\\b(?:type|write|enter) (?!box\\b|field\\b|area\\b|input\\b)(.+?)${end}`, 'is'), asIs],
  [/\b(?:frag|frage) (?:es|ihn|sie|den chat|die ki)?,? ?(?:nach )?(.+?)(?:[.!?](?:\s|$)|$)/is, asIs],
  [/\b(?:such|suche) (?:dort |da )?nach (.+?)(?:[.!?,](?:\s|$)| und |$)/is, asIs],
  [/\b(?:schreib|schreibe|tippe) (.+?)(?:[.!?](?:\s|$)|$)/is, asIs],
  [/\bpreg[uú]ntale (.+?)(?:[.!?](?:\s|$)|$)/is, asIs],
  [/\b(?:escribe|busca) (.+?)(?:[.!?,](?:\s|$)| y |$)/is, asIs],
  [/(?:问它|问一下|问问|问|输入|搜索)[：:，,\s]*(.+?)(?:[。！？，,]|$)/s, asIs],
]

/** The text that the user wants typed, or nothing when it can't be told for sure. */
export function lvDetPayload10(instruction: string, desc: string): string {
  const read = (text: string, rules: typeof wanted) => {
    for (const [pattern, write] of rules) {
      const found = pattern.exec(text)
      if (found) return write(...found.slice(1))
    }
    return ''
  }
  return read(instruction, wanted) || read(desc, [[fromGoal, asQuestion]]) || read(instruction, toType)
}

/** A goal that is reached by typing something. */
export const isWriting =
  /(?<![a-z])(?:ask|tell|type|write|search|enter|question|fact|find out|frage?|schreibe?|tippe|suche?|pregunta|escribe|busca)(?![a-z])|问|输入|搜/
const sends = labels(
  'send, submit, ask, search, go, senden, absenden, fragen, suchen, suche, los, enviar, preguntar, buscar, ir, 发送, 提交, 提问, 搜索, 送信',
)

export interface OwnStep {
  step: PlannedStep
  /** For the card. */
  line: string
}

/** Types the user's question and sends it, each once for a goal, where the page leaves no doubt how. */
export function lvDetStep10({ instruction = '', goals = [] }: BrowserTask, run: Run, page: Snapshot): OwnStep | null {
  const goal = goals.find(({ state, desc }) => state !== 'done' && isWriting.test(lineOf(desc).form))
  const stage = goal && run.detUsed[goal.desc]
  if (!goal || stage === 'sent') return null
  const controls = page.elements.filter(({ disabled }) => !disabled)
  if (stage === 'typed') {
    run.detUsed[goal.desc] = 'sent'
    const buttons = controls.filter(({ tag, text }) => /^(?:button|a)$/.test(tag) && sends.has(lvNormLbl10(text)))
    if (buttons.length === 1)
      return {
        step: { action: 'click', element: buttons[0]!.i },
        line: 'Pressed Send myself - the planner is still quiet.',
      }
    return {
      step: { action: 'key', key: 'Enter' },
      line: 'Pressed Enter to send it myself - the planner is still quiet.',
    }
  }
  const text = lvDetPayload10(instruction, goal.desc)
  const fields = controls.filter(
    ({ tag, type = '', role }) =>
      tag === 'textarea' || (tag === 'input' ? !type || /text|search/i.test(type) : role === 'textbox'),
  )
  if (!text || fields.length !== 1) return null
  run.detUsed[goal.desc] = 'typed'
  return {
    step: { action: 'type', element: fields[0]!.i, text },
    line: `The planner did not answer, so I typed your question into the box myself: "${cut(text, 200)}"`,
  }
}
