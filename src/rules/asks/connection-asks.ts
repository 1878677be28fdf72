import { anyOf, listed } from '#rules/phrases'

/** What a message wants to know or end about the services that are connected. */
export interface ConnectionAsk {
  action: 'list' | 'status' | 'disconnect' | 'revoke_always' | 'reading'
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

const statuses = [
  /^(?:is|are)(?: my| the)? (?<service>.{2,40}?)(?: still| already)? connected(?: to (?:you|vexora))?$/i,
  /^(?:ist|sind)(?: mein\p{L}*| der| die| das)? (?<service>.{2,40}?)(?: noch| schon)? (?:verbunden|angebunden)$/iu,
  /^(?:está|están) conectad[oa]s?(?: mi| mis| el| la)? (?<service>.{2,40}?)$/i,
  /^(?:mi |mis |el |la )?(?<service>.{2,40}?) (?:está|están) conectad[oa]s?$/i,
  /^(?:est-ce que )?(?:mon |ma |mes |le |la )?(?<service>.{2,40}?) (?:est|sont)(?:-il|-elle|-ils)? connectée?s?$/i,
  /^(?:我的)?(?<service>.{1,20}?)(?:还|已经?)?连接(?:了吗|着吗|好了吗|了没有)$/,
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

const polite =
  /^(?:(?:please|can you|could you|bitte|kannst du|por favor|s'il te plaît|请|請)[\s,]+)+|^[¿¡请]+|^请|[\s,]+(?:please|pls|thanks|bitte|danke|por favor|gracias|s'il te plaît|stp|merci)$/gi

const noMore = anyOf(
  `stop, no longer, not any more, don't, do not, ask again, nicht mehr, frag wieder, hör auf, deja de, ya no, no permitas, arrête, ne plus, 停止,
  不要再, 不再`,
  'i',
)
const unasked = anyOf(
  `always, without asking, ask again, immer, ohne nachfrage, ohne zu fragen, frag wieder, siempre, sin preguntar, toujours, sans demander, 总是,
  一直, 不询问`,
  'i',
)
const ofMail = /mail|send|writ|schreib|schick|escrib|envi|écri|邮件|寫|写/i
const address = /[\w.+-]+@[\w-]+(?:\.[\w-]+)+/

/** Null for whatever isn't said in so many words. What is named may still be a lamp: whoever knows the services looks. */
export function connectionAsk(text: string): ConnectionAsk | null {
  const said = text
    .trim()
    .replaceAll('’', "'")
    .replace(/[\s.!?。？！]+$/, '')
    .replace(polite, '')
  const isOrder =
    said.length < 200 && !/[?？]/.test(text) && [noMore, unasked, ofMail].every((words) => words.test(said))
  const recipient = isOrder && address.exec(said)?.[0]
  if (recipient) return { action: 'revoke_always', service: 'gmail', recipient }
  if (said.length > 80) return null
  if (lists.some((pattern) => pattern.test(said))) return { action: 'list' }
  const status = serviceIn(statuses, said)
  if (status) return { action: 'status', service: status }
  const { way, service } = reading.map((pattern) => pattern.exec(said)?.groups).find(Boolean) ?? {}
  if (way) return { action: 'reading', service, tier: /^(?:on|an|ein|activa)$/i.test(way) ? 'allow' : 'deny' }
  const ended = serviceIn(ends, said)
  return ended ? { action: 'disconnect', service: ended } : null
}

function serviceIn(patterns: readonly RegExp[], said: string): string | undefined {
  return patterns.map((pattern) => pattern.exec(said)?.groups?.service?.trim()).find(Boolean)
}

/** What people call by what it is for, and where it may lie. */
const everyday: readonly (readonly [words: readonly string[], services: readonly string[]])[] = [
  [
    listed('mail, mails, email, emails, e-mail, e-mails, inbox, postfach, correo, courriel, 邮件, 邮箱'),
    listed('gmail, outlook'),
  ],
  [listed('calendar, calendars, kalender, calendario, calendrier, agenda, 日历, 日程'), listed('gcal, outlook')],
  [listed('contacts, address book, kontakte, adressbuch, contactos, 联系人, 通讯录'), listed('gcontacts, outlook')],
  [listed('drive, files, cloud storage, dateien, archivos, fichiers, 文件, 云盘'), listed('gdrive, onedrive, dropbox')],
  [listed('tasks, to-dos, aufgaben, tareas, tâches, 任务'), listed('gtasks, todoist')],
]

/** The services that a name may stand for, the likeliest first: "Gmail", "my calendar", "agenda Google". */
export function servicesCalled(name: string, all: readonly { id: string; name: string }[]): string[] {
  const called = name.trim().toLowerCase()
  const named = all.find((service) => service.id === called || service.name.toLowerCase() === called)
  if (named) return [named.id]
  const kept = everyday.find(([words]) => words.includes(called))
  if (kept) return [...kept[1]]
  // In French the maker stands behind: "agenda Google".
  const words = called.split(/\s+/)
  const [, services = []] = everyday.find(([kinds]) => words.some((word) => kinds.includes(word))) ?? []
  const [maker = '', ...others] = words.filter((word) => !everyday.some(([kinds]) => kinds.includes(word)))
  const isOf = ({ id, name }: { id: string; name: string }) =>
    services.includes(id) && name.toLowerCase().split(/\s+/).includes(maker)
  return others.length === 0 ? all.filter(isOf).map(({ id }) => id) : []
}
