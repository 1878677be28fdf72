import { withoutPoliteness } from '#rules/asks/politeness'
import { anyOf, escapePattern, listed } from '#rules/phrases'
import { type Everyday, servicesWith } from '#rules/services'

/** What a message wants to know or end about the services that are connected. `connect` without one asks which there are. */
export interface ConnectionAsk {
  action: 'list' | 'connect' | 'status' | 'disconnect' | 'revoke_always' | 'reading'
  service?: string
  recipient?: string
  /** Whether the assistant may read there. */
  tier?: 'allow' | 'deny'
}

const lists = [
  /^(?:what(?:'s|’s| is)(?: all)? connected|(?:what|which) (?:services|accounts|apps|connectors) (?:are connected|do i have connected|have i connected)|(?:show|list)(?: me)? my (?:connections|connectors|connected (?:services|accounts|apps)))$/i,
  /^(?:was ist (?:alles |gerade )?verbunden|welche (?:dienste|konten|apps) (?:sind|habe ich) (?:alles |gerade )?verbunden)$/i,
  /^(?:qué (?:está|hay) conectado|qué (?:servicios|cuentas) (?:están conectad[oa]s|tengo conectad[oa]s|he conectado))$/i,
  /^(?:qu['’]est-ce qui est connecté|quels (?:services|comptes) sont connectés|quels comptes ai-je connectés)$/i,
  /^(?:(?:我)?(?:已经?)?连接了(?:哪些|什么)(?:服务|账号|应用)?|哪些(?:服务|账号|应用)(?:已经?)?连接了?)$/,
]

const choices = [
  /^(?:(?:what|which)(?: all| else| other)?(?: (?:services|accounts|apps|tools|connectors))? (?:can|could) (?:(?:i|you|we) connect|be connected)|(?:what|which) (?:services|accounts|connectors) (?:(?:do|can) you (?:support|work with)|are (?:there|available) to connect)|(?:show|list|tell)(?: me)? (?:what|which(?: services| accounts| apps)?) (?:i|you|we) can connect)(?: to| with)?(?: (?:you|vexora|here))?$/i,
  /^(?:(?:was|womit)(?: alles)? kann (?:ich|man)(?: (?:alles|hier|mit dir|noch|dich))* (?:verbinden|anbinden|anschließen)|welche (?:dienste|konten|apps)(?: (?:kann ich|kannst du|können wir))(?: (?:alles|hier|mit dir|noch))* (?:verbinden|anbinden|anschließen)|womit kannst du dich(?: alles)? verbinden)$/i,
  /^(?:qué(?: (?:servicios|cuentas|aplicaciones|apps))? (?:puedo|puedes|se puede[n]?) conectar(?: (?:contigo|aquí))?|a qué(?: servicios)? te puedes conectar)$/i,
  /^(?:(?:qu['’]est-ce que|quels (?:services|comptes)|quelles applications)(?: est-ce que)? (?:je peux|tu peux|on peut) connecter|que puis-je connecter|quels (?:services|comptes) puis-je connecter)(?: (?:ici|à vexora))?$/i,
  /^(?:(?:(?:che )?cosa|quali (?:servizi|account|app)) (?:posso|puoi|si può|si possono) (?:collegare|connettere))(?: qui)?$/i,
  /^(?:(?:o que|que|quais) (?:(?:serviços|contas|aplicativos|apps) )?(?:posso|podes|pode) (?:conectar|ligar))(?: aqui)?$/i,
  /^(?:我)?(?:可以|能|能够)连接(?:哪些|什么)(?:服务|账号|应用)?$/,
]

const statuses = [
  /^(?:is|are)(?: my| the)? (?<service>.{2,40}?)(?: still| already)? connected(?: to (?:you|vexora))?$/i,
  /^(?:ist|sind)(?: mein\p{L}*| der| die| das)? (?<service>.{2,40}?)(?: noch| schon)? (?:verbunden|angebunden)$/iu,
  /^(?:está|están) conectad[oa]s?(?: mi| mis| el| la)? (?<service>.{2,40}?)$/i,
  /^(?:mi |mis |el |la )?(?<service>.{2,40}?) (?:está|están) conectad[oa]s?$/i,
  /^(?:est-ce que )?(?:mon |ma |mes |le |la )?(?<service>.{2,40}?) (?:est|sont)(?:-il|-elle|-ils)? connectée?s?$/i,
  /^(?:我的)?(?<service>.{1,20}?)(?:还|已经?)?连接(?:了吗|着吗|好了吗|了没有)$/,
]

/** The service is called by its name: what else can be connected are the dots. */
const begins = [
  /^(?:connect|link)(?: to)?(?: my)? (?<service>.{2,40}?)(?: account)?(?: to (?:you|vexora))?$/i,
  /^verbinde?(?: dich)?(?: bitte)?(?: mit)?(?: mein\p{L}*)? (?<service>.{2,40}?)$/iu,
  /^(?:collega|connetti)(?: (?:il mio|la mia))? (?<service>.{2,40}?)$/i,
  /^(?:conecta|conecte|liga)(?: (?:mi|o meu|a minha))? (?<service>.{2,40}?)$/i,
  /^connecte(?: mon| ma)? (?<service>.{2,40}?)$/i,
  /^连接(?:我的)?(?<service>.{1,20}?)$/,
]

const ends = [
  /^(?:disconnect|unlink)(?: from)?(?: my| the)? (?<service>.{2,40}?)(?: from (?:you|vexora))?$/i,
  /^sign me out of(?: my| the)? (?<service>.{2,40}?)$/i,
  /^melde?(?: mich)?(?: bei| von)?(?: mein\p{L}*| den| die| das)? (?<service>.{2,40}?) ab$/iu,
  /^trenne?(?: die verbindung (?:zu|mit|zum|zur))?(?: mein\p{L}*| den| die| das)? (?<service>.{2,40}?)$/iu,
  /^desconecta(?: mi| el| la)? (?<service>.{2,40}?)$/i,
  /^déconnecte(?: mon| ma| le| la)? (?<service>.{2,40}?)$/i,
  /^断开(?:与|和)?(?:我的)?(?<service>.{1,20}?)(?:的连接)?$/,
]

/** "Turn off reading for GitHub". */
const reading = [
  /^(?:turn|switch) (?<way>on|off) (?:the )?reading (?:for|from|of|on|in)(?: my)? (?<service>.{2,40}?)$/i,
  /^(?:turn|switch) (?:the )?reading (?:for|from|of|on|in)(?: my)? (?<service>.{2,40}?) (?:back )?(?<way>on|off)$/i,
  /^schalte? (?:das )?lesen (?:für|von|bei|aus|in)(?: mein\p{L}*)? (?<service>.{2,40}?) (?:wieder )?(?<way>an|ein|aus|ab)$/iu,
  /^(?<way>activa|desactiva) la lectura (?:de|para|en)(?: mi)? (?<service>.{2,40}?)$/i,
]

/** "Ask me before …", "Show me each mail … before you send it" */
const askFirst = new RegExp(
  [
    // English
    String.raw`(?<!\b(?:don't|not|never|needn't|no need to|have to|stop) )\b(?:ask|check with|consult) (?:me|first|before|again)\b|\bask (?:first|before|again|every time|each time)\b|\bbefore you (?:write|send|mail|e-?mail|answer|reply)\b|\blet me (?:approve|check|confirm|see)\b|\bi (?:want|need|would like|'d like) to (?:approve|be asked|check|confirm|see)\b`,
    // German
    String.raw`(?<!\p{L})(?:frag|frage)(?!\p{L}).{0,30}(?:wieder|vorher|zuerst|erst|immer|jedes ?mal|bevor)|bevor du.{0,60}(?:schreibst|schickst|sendest|mailst|abschickst|antwortest)|(?:will|möchte)(?!\p{L}).{0,60}(?:gefragt werden|freigeben|bestätigen|vorher sehen)`,
    // Spanish, Portuguese
    String.raw`(?<!\p{L})(?:pregúntame|preguntame|consúltame|pergunta-me|pergunte-me|me pergunt[ae]|me pregunt[ae]s?)(?!\p{L})|antes de (?:escribir|enviar|mandar|responder|escrever)|antes de que (?:escribas|envíes|mandes)|antes que (?:escrevas|envies|mandes)`,
    // French
    String.raw`(?<!\p{L})demande[- ]moi|avant d['e] ?(?:écrire|envoyer|répondre|lui écrire)|avant que tu (?:écrives|envoies)`,
    // Italian
    String.raw`(?<!\p{L})(?:chiedimi|chiedi|domandami)(?!\p{L}).{0,20}(?:prima|sempre|ancora|di nuovo)|prima di (?:scrivere|inviare|mandare|rispondere)`,
    // Chinese
    '(?:先|再|都)(?:要)?(?:问|问一下|征求|经过)我?|(?:发|写|发送|发邮件).{0,12}(?:之前|前).{0,8}(?:问|给我看)',
  ].join('|'),
  'iu',
)
/** "… without asking": only with a "stop" or "don't" does that take something back. */
const unasked = anyOf(
  `without asking, without asking me, without my ok, without my okay, without my approval, without my yes, without my permission, unasked, always allow,
  always allowing, always allowed, always-allowed, automatic, automatically, by yourself, on your own, ask again, ohne nachfrage, ohne nachzufragen, ohne zu fragen, ohne mich zu fragen, ohne mein ok,
  ohne mein okay, ohne meine zustimmung, ungefragt, immer erlauben, immer erlaubt, automatisch, von selbst, sin preguntar, sin preguntarme, sin mi ok, sin mi permiso, siempre permitido, siempre permitir, siempre, automáticamente,
  sans demander, sans me demander, sans mon accord, toujours autoriser, toujours autorisé, toujours, automatiquement, senza chiedere, senza chiedermi, senza il mio ok, sempre consentito, sempre consentire, automaticamente, sem perguntar, sem me perguntar,
  sem o meu ok, sempre permitido, sempre permitir, 总是允许, 始终允许, 不经询问, 未经我同意, 没有我的同意, 不问我, 自动`,
  'iu',
)
const noMore = anyOf(
  `stop, no longer, not any more, any more, anymore, no more, don't, do not, never, nothing, ask again, undo, remove, revoke, take back, cancel, withdraw, turn off, nicht, nichts, keine, nie, kein, hör auf, nimm, entferne,
  widerruf, widerrufe, frag wieder, deja de, ya no, no, nunca, nada, quita, arrête, ne, n', plus, jamais, rien, retire, annule, smetti, non, mai, niente, togli, annulla, revoca, para de, pare de, não, nada, tira, remove, cancela,
  停止, 不要再, 不再, 不要, 别, 取消, 撤销`,
  'iu',
)
/** "You needn't ask me before …" */
const neverMind =
  /\b(?:don't|not|never|no need to|needn't|no longer)(?: need to| have to)? ask\b|\bstop asking\b|frag\p{L}* (?:mich )?(?:bitte )?nicht|nicht (?:mehr )?(?:zu )?frag|(?<!\p{L})(?:no me pregunt|ne me demande|non chieder|não (?:me )?pergunt)|(?:别|不用|不要|不必)(?:再)?问/iu
const address = /[\w.+-]+@[\w-]+(?:\.[\w-]+)+/

/** "Write to Ben: don't go without asking me", and neither "Write nothing more to Ben without my OK" */
export const refusesMore = (text: string): boolean =>
  noMore.test(text.split(/[,，:：]|(?<!\p{L})(?:that|dass|que|qu'|che)(?!\p{L})/u, 1)[0]!)

/** Whether it says in any way that the user wants to be asked before something goes out. */
export function asksFirst(text: string): boolean {
  const said = text.trim().replaceAll('’', "'")
  if (said.length > 200 || /[?？]$/.test(said) || neverMind.test(said)) return false
  return askFirst.test(said) || (unasked.test(said) && noMore.test(said))
}

/**
 * Whom mail is not to leave for any more before the user was asked: an address, or one of the `names` whose mail goes out
 * unasked. "Mail ben@… that he should ask me first" is for him.
 */
export function askedFirstFor(text: string, names: readonly string[] = []): string | null {
  if (!asksFirst(text)) return null
  const isNamed = (name: string) =>
    new RegExp(`(?<![\\p{L}\\p{N}])${escapePattern(name)}(?![\\p{L}\\p{N}])`, 'iu').test(text)
  return address.exec(text)?.[0] ?? names.find(isNamed) ?? null
}

/** Null for whatever isn't said in so many words. What is named may still be a lamp: whoever knows the services looks. */
export function connectionAsk(text: string): ConnectionAsk | null {
  const said = withoutPoliteness(text.replaceAll('’', "'")).replace(/[\s.!?。？！]+$/, '')
  if (said.length > 80) return null
  if (lists.some((pattern) => pattern.test(said))) return { action: 'list' }
  if (choices.some((pattern) => pattern.test(said))) return { action: 'connect' }
  const status = serviceIn(statuses, said)
  if (status) return { action: 'status', service: status }
  const { way, service } = reading.map((pattern) => pattern.exec(said)?.groups).find(Boolean) ?? {}
  if (way) return { action: 'reading', service, tier: /^(?:on|an|ein|activa)$/i.test(way) ? 'allow' : 'deny' }
  const begun = serviceIn(begins, said)?.toLowerCase()
  if (servicesWith(({ name }) => name.toLowerCase() === begun).length > 0) return { action: 'connect', service: begun }
  const ended = serviceIn(ends, said)
  return ended ? { action: 'disconnect', service: ended } : null
}

function serviceIn(patterns: readonly RegExp[], said: string): string | undefined {
  return patterns.map((pattern) => pattern.exec(said)?.groups?.service?.trim()).find(Boolean)
}

/** What people call by what it is for. Where it may lie, the table of services says. */
const everyday: Readonly<Record<Everyday, readonly string[]>> = {
  mail: listed('mail, mails, email, emails, e-mail, e-mails, inbox, postfach, correo, courriel, 邮件, 邮箱'),
  calendar: listed('calendar, calendars, kalender, calendario, calendrier, agenda, 日历, 日程'),
  contacts: listed('contacts, address book, kontakte, adressbuch, contactos, 联系人, 通讯录'),
  drive: listed('drive, files, cloud storage, dateien, archivos, fichiers, 文件, 云盘'),
  tasks: listed('tasks, to-dos, aufgaben, tareas, tâches, 任务'),
}
const kindOf = (word: string) => (Object.keys(everyday) as Everyday[]).find((kind) => everyday[kind].includes(word))
const keeping = (kind: Everyday | undefined) =>
  servicesWith(({ isMy }) => kind && isMy?.includes(kind)).map(({ id }) => id)

/** "Google account", "Notion-Konto", "cuenta de Dropbox" */
const account =
  /(?<!\p{L})(?:accounts?|konto|konten|cuentas?|comptes?|conto|contas?)(?!\p{L})(?:\s+(?:de|di|do|da|del|du|von|bei)(?!\p{L}))?|[账帐][号户]/giu

/**
 * The services that a name may stand for, the likeliest first: "Gmail", "my calendar", "agenda Google". Where a `maker` is told, its name stands
 * for all that it has.
 */
export function servicesCalled(
  name: string,
  all: readonly { id: string; name: string; maker?: string | undefined }[],
): string[] {
  const called = name
    .toLowerCase()
    .replace(account, ' ')
    .replace(/^[\s-]+|[\s-]+$/g, '')
  const named = all.find((service) => service.id === called || service.name.toLowerCase() === called)
  if (named) return [named.id]
  const ofMaker = all.flatMap(({ id, maker }) => (maker === called ? id : []))
  if (ofMaker.length > 0) return ofMaker
  const kind = kindOf(called)
  if (kind) return keeping(kind)
  // In French the maker stands behind: "agenda Google".
  const words = called.split(/\s+/)
  const services = keeping(words.map(kindOf).find(Boolean))
  const [maker = '', ...others] = words.filter((word) => !kindOf(word))
  const isOf = ({ id, name }: { id: string; name: string }) =>
    services.includes(id) && name.toLowerCase().split(/\s+/).includes(maker)
  return others.length === 0 ? all.filter(isOf).map(({ id }) => id) : []
}
