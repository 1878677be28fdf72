/*
 * Decides by words alone, without a model, what a message has to do with the services a user has
 * connected. In servicesMeant a service called by its name wins outright; failing that, an order
 * to write something new ends the search, and only then is the message held against the table of
 * topics. That table is built once, when the module loads, and its ids count only where they are
 * among the connected ones. The other checks keep no state and can be called in any order; the one
 * for writing into a record also makes the exception to the rule about writing orders.
 */
import { anyOf, escapePattern, listed } from '#rules/phrases'

/** Lists, tasks and notes that lie there are none of the app's own. */
const outside = anyOf(
  'google tasks, google keep, google calendar, google docs, google sheets, google forms, google drive, todoist, asana, notion, airtable, trello, evernote, onenote, outlook, github, dropbox',
  'i',
)

/**
 * Unlike servicesMeant this is not told what is connected, so a hit says only that such a name
 * occurs in the text.
 */
export const namesOutside = (text: string): boolean => outside.test(text)

/** What is kept where, and the words in which people ask for it. */
const topics: readonly (readonly [services: readonly string[], words: Pick<RegExp, 'test'>])[] = [
  [
    listed('gmail, outlook-mail'),
    anyOf(
      `mail, mails, email, emails, e-mail, e-mails, inbox, unread, newsletter, newsletters, posteingang, ungelesen, ungelesene, ungelesenen, correo, correos, bandeja, no leído, no leídos, courriel,
      courriels, mél, boîte de réception, posta, e-mails, caixa de entrada, 邮件, 邮箱, 郵件, 收件箱, メール, 受信`,
      'i',
    ),
  ],
  [
    listed('gmail, outlook-mail, facebook, instagram'),
    anyOf(
      `emailed me, emailed, any news from, anything from, heard from, neues von, gehört von, wrote me, written me, write me, write to me, wrote to me, written to me, messages, message me, messaged me, geschrieben, geantwortet, ha escrito,
      han escrito, mensajes, m'a écrit, m'ont écrit, 发消息, 消息, メッセージ`,
      'i',
    ),
  ],
  [
    listed('gcal, outlook-calendar, calendly'),
    withCompounds(
      anyOf(
        `calendar, calendars, appointment, appointments, meeting, meetings, agenda, schedule, am i free, i free, busy, kalender, termin, termine,
      terminen, besprechung, besprechungen, cita, citas, reunión, reuniones, calendario, rendez-vous, réunion, réunions, calendrier,
      appuntamento, appuntamenti, riunione, compromisso, compromissos, reunião, 日历, 日程, 会议, 行程, 約會, 予定, カレンダー, 会議`,
        'i',
      ),
      // "Zahnarzttermin", but not "Determine".
      /(?<!\p{L})\p{Lu}\p{L}{2,}termin(?:e|en|s)?(?!\p{L})/u,
    ),
  ],
  [
    listed('gdrive, onedrive, sharepoint, dropbox, box, gdocs, gsheets, gslides'),
    withCompounds(
      anyOf(
        `drive, my file, my files, folder, folders, document, documents, doc, spreadsheet, spreadsheets, sheet, slides, presentation, datei,
      dateien, ordner, dokument, dokumente, tabelle, präsentation, archivo, archivos, carpeta, documento, documentos, hoja, hojas, fichier,
      fichiers, dossier, 文件, 文件夹, 文档, 表格, ファイル, 書類`,
        'i',
      ),
      // "Budgettabelle"
      /(?<!\p{L})\p{Lu}\p{L}{2,}(?:tabelle|dokument)(?!\p{L})/u,
    ),
  ],
  [
    listed('gforms'),
    anyOf(
      `form, forms, survey, surveys, questionnaire, poll, formular, umfrage, umfragen, fragebogen, formulario, encuesta, formulaire, sondage, questionnaire, modulo, sondaggio,
      问卷, 表单, アンケート`,
      'i',
    ),
  ],
  [
    listed('gcontacts, outlook-contacts, hubspot, ghl'),
    anyOf(
      `contact, contacts, phone number, address of, kontakt, kontakte, telefonnummer, handynummer, adresse, contacto, contactos, teléfono,
      numéro de téléphone, numéro, 联系人, 电话, 電話番号, 連絡先`,
      'i',
    ),
  ],
  [
    listed('gtasks, todoist, asana, linear'),
    anyOf(
      `task, tasks, to-do, to-dos, todo, todos, aufgabe, aufgaben, tarea, tareas, pendientes, tâche, tâches, compiti, tarefa, tarefas, 任务,
      待办, タスク`,
      'i',
    ),
  ],
  [
    listed('notion, granola, readwise, airtable'),
    anyOf(
      `my notes, meeting notes, page, pages, database, record, records, highlight, highlights, notizen, seiten, notas, notes, 笔记, メモ`,
      'i',
    ),
  ],
  [
    listed('github, linear, vercel'),
    anyOf(
      `issue, issues, incidencia, incidencias, pull request, pull requests, pr, prs, repo, repos, repository, commit, commits, branch, deployment, deployments,
      deploy, deploys, build`,
      'i',
    ),
  ],
  [
    listed('flightaware, duffel'),
    /(?<!\w)(?:flights?|flug|flüge|vuelos?|vols?|volo|voo|airport|flughafen|bags?)(?!\w)|航班|フライト|(?<!\w)[A-Z]{2,3} ?\d{2,4}(?!\w)/,
  ],
  [
    listed('ticketmaster'),
    anyOf('concert, concerts, ticket, tickets, show, shows, konzert, konzerte, concierto, 演唱会', 'i'),
  ],
  [
    listed('places'),
    anyOf(
      `opening hours, open now, open today, restaurant, restaurants, café, cafe, cafés, museum, hotel, photo of, photos of, reviews of, öffnungszeiten,
      geöffnet, foto von, fotos von, bilder von, horario, abierto, foto de, fotos de, horaires, photo de, photos de, 营业时间, 餐厅, 照片`,
      'i',
    ),
  ],
  [listed('tessie'), anyOf('my car, my tesla, mein auto, mi coche, ma voiture, charged, battery, 我的车', 'i')],
  [listed('tailscale'), anyOf('devices, network, server, geräte, dispositivos, 设备', 'i')],
  [
    listed('facebook, instagram, threads, postiz'),
    anyOf(
      'messenger, dm, dms, direct message, direct messages, followers, comments, insights, my post, my posts, my page, my pages, stories, kommentare, comentarios',
      'i',
    ),
  ],
  [
    listed('shopify, printify, gumroad'),
    anyOf('order, orders, sales, product, products, bestellung, bestellungen, pedidos, ventas, 订单', 'i'),
  ],
  [
    listed('hubspot, ghl, klaviyo, metaads'),
    anyOf('deal, deals, campaign, campaigns, leads, ads, kampagne, campaña', 'i'),
  ],
  [listed('gusto'), anyOf('employee, employees, payroll, mitarbeiter, gehalt, empleados, nómina', 'i')],
  [listed('figma, canva, adobe'), anyOf('design, designs, mockup, diseño', 'i')],
]

/** German writes several words as one. */
function withCompounds(...words: RegExp[]): Pick<RegExp, 'test'> {
  // One hit among the patterns is enough. The topics table calls this while the module loads,
  // above this place, which works because a function declaration is hoisted; as a const arrow
  // function it would throw there. The compound patterns stay apart from the word lists since they
  // need case: a capital, at least two more letters, then the ending. "Zahnarzttermin" fits, while
  // "Determine" has a single letter between its "D" and "termin".
  return { test: (text) => words.some((pattern) => pattern.test(text)) }
}

/** Services that know better what the web would be asked for otherwise: a flight, or "any news from Anna". */
export const askedFirst: readonly string[] = ['flightaware', 'duffel', 'ticketmaster', 'places', 'gmail', 'facebook']

/** Something new is wanted, for which nothing has to be read. */
const ordersWriting =
  /^\W*(?:(?:please|bitte|por favor|can you|could you|kannst du)\s+)?(?:write|draft|compose|rewrite|translate|invent|schreib|schreibe|verfasse|formuliere|übersetze?|escribe|redacta|traduce|écris|rédige|traduis|scrivi|traduci|escreva|traduza)(?!\p{L})|^\s*(?:写|寫|翻译|翻譯|書いて|訳して)/iu

/**
 * Those of the connected services that a message may want to be looked into, by its words. A model decides whether it
 * does: one word too many costs a few of its tokens. Whoever wants a mail written asks for none to be read.
 */
export function servicesMeant(text: string, connected: readonly { id: string; name: string }[]): string[] {
  // The name is escaped, so a dot or bracket in it stands for itself. The lookarounds keep it from
  // matching inside a longer word, yet let "GitHub?" through.
  const isNamed = ({ name }: { name: string }) => new RegExp(`(?<!\\w)${escapePattern(name)}(?!\\w)`, 'i').test(text)
  const named = connected.filter(isNamed)
  // A name settles it, and the topics are not asked any more: "Any mail about GitHub?" gives
  // GitHub alone. This has to come before the check for writing orders, or "Write an email in my
  // style in Gmail" would give nothing.
  if (named.length > 0) return idsOf(named)
  // "Write a mail to my landlord" stops here, although "mail" is a topic word. "Write thanks on
  // issue 12" goes on, because the issue it writes to lies in a service.
  if (ordersWriting.test(text) && !writesThere(text)) return []
  // Several rows may match and all of them count: "meeting notes" brings in the calendars as well
  // as the places for notes. An id can turn up twice here, which does no harm to the lookup below.
  const meant = topics.flatMap(([services, words]) => (words.test(text) ? services : []))
  // Filtering the connected services, rather than returning what the table gave, drops ids the
  // user has not connected and keeps the caller's order.
  return idsOf(connected.filter(({ id }) => meant.includes(id)))
}

/**
 * A service may be in the list more than once under the same id; the Set keeps the first place of
 * each.
 */
const idsOf = (services: readonly { id: string }[]) => [...new Set(services.map(({ id }) => id))]

/**
 * A joining word counts only at the start, a pronoun or ordinal anywhere. The letter lookarounds
 * keep "it" from being found in "write". The Chinese and Japanese words go without them, as those
 * scripts put no spaces between words.
 */
const pointsBack =
  /^\W*(?:and|und|y|et|e|or|oder|o|ou)(?!\p{L})|(?<!\p{L})(?:it|that|this|these|those|them|they|he|she|him|her|his|one|first|second|third|last|next|more|es|das|diese[nmrs]?|ihn|ihm|sie|er|erste[nrs]?|zweite[nrs]?|letzte[nrs]?|nächste[nrs]?|mehr|eso|esto|ese|esta|primero|segundo|último|ça|cela|il|elle|premier|dernier)(?!\p{L})|它|这|那|第一|第二|还有|それ/iu

/** "And from Ben?", "What does it say?": it is about what was read for the answer before. */
export function isAboutLast(text: string): boolean {
  // The limit of 80 characters is part of the test: a longer message may well contain "it" or
  // "that" and still stand on its own.
  return text.length <= 80 && pointsBack.test(text)
}

/**
 * Needs a writing verb, some content, a preposition and then the record, with room for an article
 * and one more word: "Write 12.50 in my budget sheet" fits through "my" and "budget". A compound
 * such as "Budgettabelle" is taken whole. "Write a letter about the documents" fails, since
 * "about" is not among the prepositions.
 */
const intoRecord =
  /(?<!\p{L})(?:write|schreibe?|escribe|écris|scrivi)\s.{1,200}\s(?:on|in|into|to|under|unter|an|auf|en|dans|sous|nel|nella)\s+(?:(?:the|my|das|dem|die|mein(?:e[nmr]?)?|el|la|mi|mon|ma|il|mio)\s+)?(?:\p{L}+\s+)?(?:issue|pull request|pr|doc|document|sheet|spreadsheet|dokument|\p{L}*tabelle|documento|hoja)(?!\p{L})/iu

/** "Write thanks on issue 12", and not "Write a letter to my landlord". */
export const writesThere = (text: string): boolean => intoRecord.test(text)
