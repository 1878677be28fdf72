import { addToComposer, typedText } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { notify20 } from '#kit/notices'
import { inLine } from '#rules/in-line'
import { recordVaultAudit57, vaultScopeKey57 } from '#tools/login-rules'
import { gateShare20 } from '#tools/may-run'
import { permDenialStore131, permPendingNote132 } from '#tools/permission-notes'
import { type Answer, showPermissionPopup } from '#tools/permission-popup'
import { asksAlways, changePermissions, countUse, PERM_LOCKED6, permsLoad6, setRule } from '#tools/permission-store'
import { toolsSays } from '#tools/says'
import { sharingTarget } from '#tools/sharing-targets'

export interface AskOptions {
  /** Shows the popup though a rule allows it. */
  forceAsk?: boolean
  /** The user has just said yes to this very thing. Nothing more is asked, but a refusal for good still holds. */
  agreed?: boolean
  /** What would leave the device, where the detail says more than that. It is searched for secrets. */
  shared?: string
  /** The chat that asks, which needn't be the one on the screen. */
  chatId?: string
  /** What needs the answer may be stopped: the popup then goes away, and nothing is allowed. */
  signal?: AbortSignal
}

const oneByOne = inLine()

/**
 * Asks whether data may go to a service: rules answer first, then the user. Only true lets it go, for this one time.
 * Asks wait for each other; whoever calls this does nothing until the answer is there.
 */
export function permAsk6(
  service: string,
  title?: string,
  detail = '',
  scopeKey?: string,
  options: AskOptions = {},
): Promise<boolean> {
  const asking = () => ask(service, title, detail, scopeKey, options)
  // A search in another chat needs no answer, and would end in vain behind a question that nobody sees.
  return PERM_LOCKED6.includes(service) ? asking() : oneByOne(asking)
}

async function ask(
  service: string,
  title: string | undefined,
  detail: string,
  scopeKey: string | undefined,
  { forceAsk = false, agreed = false, shared = detail, chatId, signal }: AskOptions,
): Promise<boolean> {
  const { name, kind } = sharingTarget(service)
  const site = service === 'vault' && scopeKey ? vaultScopeKey57(scopeKey) : null
  const isVetoed =
    guard('Looking for secrets in what is shared', () => gateShare20(service, shared), null)?.decision === 'BLOCK'
  const allow = (via: 'once' | 'always') => {
    if (isVetoed) return tellSecret(name, chatId)
    if (signal?.aborted) return false
    changePermissions((store) => {
      countUse(store, service, Date.now())
      if (site) recordVaultAudit57(store, site.replace('vault:', ''), via)
    })
    return true
  }
  if (PERM_LOCKED6.includes(service)) return allow('always')

  const key = site ?? service
  const isAskedAlways = () => asksAlways(kind === 'web' ? 'web' : 'connectors')
  /** Of what the user has decided for good; undefined leaves the question open. */
  const decided = () => {
    // A site's refusal holds, however often the user wants to be asked.
    const rule = isAskedAlways() && !site ? undefined : permsLoad6().rules[key]
    if (rule === 'never') return false
    return rule === 'always' && !forceAsk && !isAskedAlways() ? true : undefined
  }
  const ruled = decided()
  if (ruled !== undefined) return ruled && allow('always')
  if (agreed) return allow('once')

  const rules = async () => late.r6MergedDecision131?.(service, key, chatId)
  const merged = await guard('Reading the rules of agents', rules, undefined)
  if (merged?.effect === 'deny') return false
  if (merged?.effect === 'allow' && !forceAsk) return allow('always')
  if (isVetoed) return tellSecret(name, chatId)

  const words = toolsSays(chatId ? state.chats[chatId] : openChat())
  const question = title || words('permission.share', { name })
  const note = (outcome?: string) =>
    guard(
      'Noting a permission',
      () => permPendingNote132(service, question, site ?? '', !outcome, outcome, chatId),
      undefined,
    )
  note()
  const isEachTime = forceAsk || isAskedAlways()
  const answer = await showPermissionPopup({
    ...{ title: question, detail, isForSite: site !== null, isEachTime, decided, signal, words },
  })
  note(outcomeOf(answer))
  if (answer.rule) setRule(key, answer.rule)
  if (answer.note) handOn(service, answer.note, chatId)
  const isAllowed = answer.isAllowed && allow(answer.rule === 'always' ? 'always' : 'once')
  repaint()
  return isAllowed
}

/** Nobody was asked, so without a word the service would seem to be broken. */
function tellSecret(name: string, chatId?: string): false {
  notify20('fail', toolsSays(chatId ? state.chats[chatId] : openChat())('permission.secret', { name }))
  return false
}

function outcomeOf({ isAllowed, rule }: Answer): string {
  if (!isAllowed) return 'did not allow'
  return rule ? 'allowed always' : 'allowed once'
}

/** What was refused ends first. */
const noteDelay = 300

/** The refusal corrects the work: what the user wants instead goes on to the chat as the next message. */
function handOn(service: string, note: string, chatId = state.currentChatId): void {
  guard('Keeping a refusal', () => permDenialStore131(service, note), undefined)
  setTimeout(() => {
    const isOnScreen = chatId === state.currentChatId
    if (isOnScreen && typedText()) addToComposer(note, 'typed')
    else void guard('Sending what is wanted instead', async () => late.sendText?.(note, chatId), undefined)
  }, noteDelay)
}
