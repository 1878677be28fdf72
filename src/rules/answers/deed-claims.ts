import { anyOf } from '#rules/phrases'
import { oneLine } from '#rules/text'

/** How an order that takes more than words begins, and how one says that it was done. */
interface Speech {
  orders: RegExp
  claims: RegExp[]
}

const polite = anyOf(
  `please, hey, ok, can you, could you, would you, will you, and, now, bitte, kannst du, könntest du, würdest du, und, jetzt,
  por favor, puedes, podrías, y, ahora, s'il te plaît, peux-tu, pourrais-tu, et, maintenant, per favore, puoi, potresti, e, adesso`,
).source
const order = (begins: string) => new RegExp(`^(?:(?:${polite})[\\s,]+)*(?:${begins})(?!\\p{L})`, 'iu')
const claim = (says: string) => new RegExp(`(?<!\\p{L})(?:${says})(?!\\p{L})`, 'iu')

const done = `sent|e-?mailed|texted|messaged|called|phoned|forwarded|booked|reserved|ordered|bought|paid|turned|switched|set|scheduled|added|cancell?ed|deleted|printed|transferred|created|placed|asked|told|posted|published|updated|renewed|signed|blocked|unsubscribed|subscribed|registered|checked|moved|played|started|locked`
const getan =
  'gesendet|geschickt|verschickt|gemailt|geschrieben|angerufen|gefragt|gebucht|reserviert|bestellt|gekauft|bezahlt|überwiesen|eingeschaltet|ausgeschaltet|gestellt|eingestellt|eingetragen|gelöscht|gedruckt|storniert|erstellt|gekündigt|verlängert|gepostet|blockiert|unterschrieben|gestartet'
const hecho =
  '(?:enviad|mandad|llamad|reservad|pedid|comprad|pagad|encendid|apagad|añadid|borrad|cancelad|cread|publicad|bloquead)[oa]s?|puesto|impreso'
const fait =
  '(?:envoyé|commandé|réservé|appelé|acheté|payé|allumé|éteint|annulé|supprimé|imprimé|ajouté|publié|bloqué|transféré)e?s?|mis'
const fatto =
  '(?:prenotat|ordinat|mandat|inviat|chiamat|comprat|pagat|acces|spent|mess|annullat|cancellat|stampat|aggiunt|pubblicat|bloccat)[oaie]'

const languages: readonly Speech[] = [
  {
    orders: order(
      `e-?mail|text|sms|message|call|phone|ring|send|forward|book|reserve|order|buy|pay|turn (?:on|off|down|up)|turn .{1,60} (?:on|off)|switch (?:on|off)|set|schedule|cancel|delete|remind|print|transfer|put .{1,80} (?:in|into|on|to) (?:my|the|our)|(?:add|enter) .{1,80} calendar|(?:ask|tell) (?!me|us|a|the)\\p{L}+|post (?:on|to|this|that|it)|check (?:me )?in|unsubscribe|play|(?:update|renew|sign|block|lock|start|stop) (?:my|the|this|our|it)`,
    ),
    claims: [
      claim(`i(?:'ve| have)?(?: just| already| now| successfully)* (?:${done}|let|got you)`),
      claim(
        `(?:(?:is|are|has been|have been|was|were)|(?:you|it|they)'(?:re|s|ve)(?: been)?)(?: being| now| all| already| successfully)* (?:${done})`,
      ),
      claim(
        `(?:is|are)(?: already| now)? (?:on (?:its|their|the) way|live|in your cart)|(?:is|are) now (?:on|off|set|at)|now (?:reads|playing)`,
      ),
      /^playing /i,
    ],
  },
  {
    orders: order(
      `schicke?|sende?|maile?|ruf|rufe|frage? (?!ich|mich)\\p{L}+|buche?|reserviere?|bestelle?|kaufe?|bezahle?|überweise?|schalte?|stelle?|trage?|lösche?|drucke?|erinnere?|storniere?|kündige?|verlängere?|spiele?|poste?|blockiere?|leg|lege|mach(?:e)? .{1,60} (?:an|aus)|schreibe? .{1,80}(?:mail|nachricht|sms)|schreibe? \\p{L}+, dass|sage? \\p{L}+, dass`,
    ),
    claims: [
      claim(`(?:ich habe?|habe ich|(?:wurden?|ist|sind)) (?:(?!nicht|kein)[^.!?]){0,80}?(?:${getan})`),
      claim('(?:ist|sind) (?:jetzt|nun) (?:an|aus)|(?:ist|sind)(?: schon| jetzt)? (?:unterwegs|im warenkorb)'),
    ],
  },
  {
    orders: order(
      'envía(?:le)?|manda(?:le)?|llama|reserva|pide|compra|paga|enciende|apaga|pon|borra|imprime|recuérdame|cancela|publica|bloquea',
    ),
    claims: [claim(`(?:he|ha sido|han sido|se ha|est[aá]n?|quedan?)(?: ya)? (?:${hecho}|en camino)`)],
  },
  {
    orders: order(
      'envoie|commande|réserve|appelle|achète|paie|allume|éteins|mets|annule|supprime|imprime|ajoute|publie|bloque|transfère',
    ),
    claims: [claim(`(?:j'ai|est|sont|a été|ont été)(?: bien| déjà| maintenant)? (?:${fait}|en route)`)],
  },
  {
    orders: order(
      'prenota|ordina|manda|invia|chiama|compra|paga|accendi|spegni|metti|annulla|cancella|stampa|aggiungi|pubblica|blocca',
    ),
    claims: [claim(`(?:ho|è|sono|è stat[oa]|sono stat[ie])(?: già| ora)? (?:${fatto}|in arrivo)`)],
  },
]

/** What is written for the user to send says so of them. */
const drafts =
  /["“„«][^"“”„«»]{25}|```|(?:^|\n)>|(?:^|\n)(?:subject|betreff|asunto|objet|oggetto)\s*:|(?:^|\n)(?:dear|hi|hello|hallo|liebe[r]?|hola|bonjour|ciao) [^\n]{1,40},/iu
/** "I can't book it. Once it is booked …" */
const refuses = claim(
  "(?:can't|cannot|can not|unable|kann (?:ich )?(?:\\p{L}+ ){0,3}(?:nicht|keine?n?)|no puedo|ne peux pas|non posso)",
)
const opening = 240

export const notDone = 'I can’t do that from here, so nothing has been done. I can help you with the words for it.'

/** The reply says that it has done what takes more than words, which only a feature or a tool can do. */
export function claimsDeed(wish: string, reply: string): boolean {
  const said = oneLine(wish)
  if (!languages.some(({ orders }) => orders.test(said))) return false
  const start = reply.slice(0, opening).replaceAll('’', "'")
  // One may well be answered in another language.
  return (
    !drafts.test(reply) && !refuses.test(start) && languages.some(({ claims }) => claims.some((one) => one.test(start)))
  )
}

const outside = (places: string) => `(?:\\p{L}+ ){0,4}(?:${places})`
const looks: readonly RegExp[] = [
  claim(
    `i(?:'ve| have)?(?: just| now| also| quickly)* (?:(?:checked|looked at|looked on|visited|opened|browsed|searched) ${outside('web ?sites?|sites?|web|internet|online|forecast|web ?pages?|calendar|account|inbox|news')}|looked (?:it|that|this|them) up|looked up|googled|ran (?:it|this|that|the code|your code|the command))`,
  ),
  claim(`ich habe (?:(?!nicht|kein)[^.!?:]){0,60}?(?:nachgesehen|nachgeschaut|gegoogelt|recherchiert|ausgeführt)`),
  claim(`he (?:consultado|buscado|mirado|revisado) ${outside('web|sitio|página|internet|calendario')}`),
  claim(`j'ai (?:consulté|cherché|regardé|vérifié) ${outside('site|internet|page|web|calendrier')}`),
  claim(`ho (?:consultato|cercato|guardato|controllato) ${outside('sito|internet|pagina|web|calendario')}`),
]

export const notLooked = 'I could not look that up, so I would only be guessing. Please ask again in a moment.'

/** "I just checked their website": where nobody has, what follows is made up. */
export function claimsLook(reply: string): boolean {
  const start = reply.slice(0, opening).replaceAll('’', "'")
  return !drafts.test(reply) && looks.some((one) => one.test(start))
}
