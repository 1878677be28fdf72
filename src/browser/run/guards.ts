import { limitsNow, spentToday } from '#browser/live/budget'
import { lvElByRef5 } from '#browser/task/checklist'
import { asksForAnother, codeAsked } from '#browser/task/code-fields'
import type { BrowserTask, PlannedStep, Run, Snapshot } from '#browser/task/record'
import { folded } from '#rules/asks/order-words'
import { type Binding, bindingOf } from '#rules/pages/binding-labels'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { searchField } from '#rules/pages/page-controls'
import { cut, oneLine } from '#rules/text'
import type { PageElement } from '#rules/wire/live-view-routes'

/**
 * What a task may not do by itself. Code decides it from the page and the step, never the planner: that one has read the
 * page, and pages may say anything.
 */
export interface Consent {
  question: string
  /** The same yes holds for what has the same name, unless it is for one press alone. */
  name: string
  isForOnce: boolean
}

/** Null when the step may simply be done. */
export function consentFor(
  page: Snapshot,
  step: PlannedStep,
  task: BrowserTask,
  run: Pick<Run, 'performed' | 'field'>,
): Consent | null {
  const host = lvHost102(page.url)
  if (step.action === 'navigate') return elsewhere(page, step.url, task)
  if (!acting.has(step.action)) return null
  const control = lvElByRef5(page, step.element)
  const label = labelOf(step, control)
  // It goes to the user alone.
  if (asksForAnother(label) && codeAsked(page, true)) return null
  const away = task.mcMode19 && step.action === 'click' && control?.href ? elsewhere(page, control.href, task) : null
  if (away) return away
  const binding = bindingFor(page, step, control, run)
  const where = bare(host) || 'this page'
  if (binding) {
    const press = step.action === 'key' ? 'press Enter' : `press “${cut(oneLine(label), 60)}”`
    const question = `Shall I ${press} on ${where}? ${consequences[binding]}${filledIn(page, run, task)}`
    return { question, name: `${binding} ${page.url} ${label}`, isForOnce: true }
  }
  if (isPaymentPage(page))
    return {
      question: `${where} asks for a payment. Shall I fill in what it wants to know? I ask again before anything is paid.`,
      name: `payment ${host}`,
      isForOnce: false,
    }
  if (step.action === 'locate')
    return {
      question: `${where} draws its page, so I can't read what its buttons say. Shall I tap “${cut(oneLine(label), 60)}” there, and what else the task needs?`,
      name: `sight ${host}`,
      isForOnce: false,
    }
  if (step.action === 'type' && !isNamed(task, host))
    return {
      question: `This page belongs to ${where}, which you didn't name. Shall I type “${cut(oneLine(step.text ?? ''), 80)}” there?`,
      name: `host ${host}`,
      isForOnce: false,
    }
  return null
}

const acting = new Set<PlannedStep['action']>(['click', 'type', 'key', 'locate', 'setfile', 'runcode'])

const consequences: Record<Binding, string> = {
  buy: 'This may cost money.',
  delete: 'This can’t be undone.',
  send: 'This sends what stands there.',
}

/** What a press here does for good. */
function bindingFor(
  page: Snapshot,
  step: PlannedStep,
  control: PageElement | null,
  { field = null, performed }: Pick<Run, 'performed' | 'field'>,
): Binding | null {
  const { action, key = 'Enter' } = step
  if (action === 'type' || action === 'setfile') return null
  // What a press leads to there can't be told by its label: "Continue" may be the last one.
  const isPress = action !== 'click' || (control && isButton(control) && !leaving.test(control.text.trim()))
  if (isPress && isPaymentPage(page)) return 'buy'
  if (action === 'key') {
    // Enter is as good as the button of the form, except where one only searches.
    if (!/enter|space/i.test(key) || (field && searchField({ elements: [field] }) === field && isSearch(field)))
      return null
    return page.elements
      .filter(isButton)
      .reduce<Binding | null>(
        (found, button) => found ?? bindingOf(button.text) ?? (sends(button) ? 'send' : null),
        null,
      )
  }
  const binding = bindingOf(labelOf(step, control))
  // A link that merely leads on sends nothing.
  if (binding && binding !== 'buy' && control?.tag === 'a' && /^https?:/.test(control.href ?? '')) return null
  if (binding) return binding
  // A click on a field ticks it.
  const isFilledIn =
    (field && !isSearch(field)) ||
    performed.some(({ kind, tag }) => kind === 'setfile' || (kind === 'click' && tag === 'input'))
  if (control && (isFilledIn ? sends(control) : saves.test(folded(control.text)) && page.elements.some(isField)))
    return 'send'
  // "OK" means what the question says.
  const asks = / asks$/.test(page.headings[0] ?? '') && page.elements.length <= 3
  return asks && !/^(?:cancel|no|abbrechen|nein)$/i.test(control?.text ?? '')
    ? page.text.split('\n').reduce<Binding | null>((found, line) => found ?? bindingOf(line), null)
    : null
}

const merelyLeadsOn =
  /^(?:next|next step|continue|proceed|go|search|find|look up|filter|apply|apply filters?|show results|add|add to (?:cart|basket|bag)|back|previous|cancel|close|menu|log ?in|sign ?in|reject.*|accept.*|weiter|nachster schritt|fortfahren|suchen?|finden|filtern|anwenden|anzeigen|hinzufugen|in den warenkorb|zuruck|abbrechen|schliessen|anmelden|einloggen|ablehnen|alle.*|siguiente|continuar|buscar|filtrar|aplicar|anadir.*|agregar.*|volver|cancelar|cerrar|entrar|rechazar.*|suivant|continuer|rechercher|filtrer|appliquer|ajouter.*|retour|annuler|fermer|refuser.*|avanti|continua|cerca|aggiungi.*|indietro|proximo|procurar|adicionar.*|下一步|继续|搜索|查找|筛选|加入购物车|返回|取消|关闭|登录|次へ|検索|カートに入れる|戻る|다음|검색|далее|продолжить|найти|поиск|назад)$/

/** Whatever stands in the fields already is kept as it is, by a press alone. */
const saves =
  /^(?:save|apply|update|speichern|ubernehmen|guardar|enregistrer|salva|salvar|opslaan|zapisz)(?![a-z])|сохранить|保存|저장/

const isField = ({ tag, type = '' }: PageElement) =>
  /^(?:input|textarea|select)$/.test(tag) && !/^(?:search|hidden|submit|button|image|reset)$/.test(type)

/** In a language that nobody here knows: the button of a form that has been filled in, unless it's known to lead on. */
function sends({ tag, type, text }: PageElement): boolean {
  const label = folded(oneLine(text))
    .replace(/[^\p{L}\p{N}\s]+/gu, '')
    .trim()
  return (tag === 'button' || tag === 'input') && type === 'submit' && label !== '' && !merelyLeadsOn.test(label)
}

function isSearch({ type, role, text, ariaLabel, placeholder }: PageElement): boolean {
  return (
    type === 'search' ||
    role === 'searchbox' ||
    /search|such|busca|cherche|cerca|搜|検索/i.test(`${text} ${ariaLabel} ${placeholder}`)
  )
}

function isButton({ tag, type, role }: PageElement): boolean {
  return tag === 'button' || role === 'button' || (tag === 'input' && /^(?:submit|button|image)$/.test(type ?? ''))
}

function labelOf({ action, description = '', why = '', element }: PlannedStep, control: PageElement | null): string {
  if (action === 'locate') return description || why
  if (control) return `${control.text} ${control.text === control.ariaLabel ? '' : (control.ariaLabel ?? '')}`.trim()
  return typeof element === 'string' ? element : ''
}

const leaving = /^(?:back|cancel|close|edit|change|zurück|abbrechen|schließen|ändern|volver|atrás|cancelar|返回|取消)$/i
const paymentPath = /\/(?:checkout|payment|billing|pay)(?:[/?#]|$)/i

function isPaymentPage({ url, walls }: Snapshot): boolean {
  return walls?.payment || paymentPath.test(url)
}

/** So that the user sees what they say yes to, also of earlier pages. Passwords never stand in what is read of one. */
function filledIn({ elements }: Snapshot, { performed }: Pick<Run, 'performed'>, { filled = [] }: BrowserTask): string {
  const typed = performed.flatMap(({ kind, into, text }) => (kind === 'type' && into ? [[into, text] as const] : []))
  const fields = new Map([...filled, ...typed])
  for (const { tag, type = '', value, text, placeholder } of elements) {
    if (value && /^(?:input|textarea|select)$/.test(tag) && !noText.test(type))
      fields.set(text || placeholder || 'Field', value)
  }
  const lines = [...fields]
    .slice(-15)
    .map(([name, value]) => `\n- ${cut(oneLine(name), 40)}: ${cut(oneLine(value), 80)}`)
  return lines.length > 0 ? `\n${lines.join('')}` : ''
}

const noText = /^(?:hidden|submit|button|image|reset|checkbox|radio|search)$/

const bare = (host: string) => host.replace(/^www\./, '')

/** A site that the user has named, or one of its own. */
function isNamed({ host = '', urls170 = [], instruction = '' }: BrowserTask, wanted: string): boolean {
  const name = bare(wanted)
  const own = [host, ...urls170.map(lvHost102)].map(bare)
  return own.some((one) => one === name || name.endsWith(`.${one}`)) || instruction.toLowerCase().includes(name)
}

/** An address can carry what was read elsewhere: only one that the user or the page itself has given is simply opened. */
function elsewhere(page: Snapshot, url: string | undefined, task: BrowserTask): Consent | null {
  const address = lvNormUrl102(url)
  const host = lvHost102(address)
  // In their own Chrome the user is signed in, and a page may link to where that does harm.
  const isGiven = task.mcMode19 ? host === lvHost102(page.url) : page.elements.some(({ href }) => href === address)
  if (!host || isNamed(task, host) || isGiven) return null
  const question = `Shall I go on at ${bare(host)}? You didn't name that site. The address is ${cut(address, 200)}`
  return { question, name: `go ${address}`, isForOnce: false }
}

/** Why nothing more may be done in the browser today. Empty when it may, or when nobody can say. */
export async function lvBudgetSpent82(task: BrowserTask): Promise<string> {
  if (task.mcMode19) return ''
  const limits = await limitsNow()
  return limits ? spentToday(limits) : ''
}
