import { oneLine } from '#rules/text'

/** "Email Tom that I'm late": an order that takes more than words. */
const orders: readonly RegExp[] = [
  /^(?:(?:please|hey|ok|can you|could you|would you|will you|and|now)[\s,]+)*(?:e-?mail|text|sms|message|call|phone|ring|send|forward|book|reserve|order|buy|pay|turn (?:on|off|down|up)|turn .{1,60} (?:on|off)|switch (?:on|off)|set|schedule|cancel|delete|remind|print|transfer|(?:put|add|enter) .{1,80} calendar)(?!\p{L})/iu,
  /^(?:(?:bitte|kannst du|könntest du|würdest du|und|jetzt)[\s,]+)*(?:schicke?|sende?|maile?|ruf|rufe|buche?|reserviere?|bestelle?|kaufe?|bezahle?|überweise?|schalte?|stelle?|trage?|lösche?|drucke?|erinnere?|storniere?|mach(?:e)? .{1,60} (?:an|aus)|schreibe? .{1,80}(?:mail|nachricht|sms))(?!\p{L})/iu,
  /^(?:(?:por favor|puedes|podrías|y|ahora)[\s,]+)*(?:envía(?:le)?|manda(?:le)?|llama|reserva|pide|compra|paga|enciende|apaga|pon|borra|imprime|recuérdame|cancela)(?!\p{L})/iu,
]

const done = `sent|e-?mailed|texted|messaged|called|phoned|forwarded|booked|reserved|ordered|bought|paid|turned|switched|set|scheduled|added|cancell?ed|deleted|printed|transferred|created|placed`
const getan =
  'gesendet|geschickt|verschickt|gemailt|geschrieben|angerufen|gebucht|reserviert|bestellt|gekauft|bezahlt|überwiesen|eingeschaltet|ausgeschaltet|gestellt|eingestellt|eingetragen|gelöscht|gedruckt|storniert|erstellt'
const hecho =
  'enviado|mandado|llamado|reservado|pedido|comprado|pagado|encendido|apagado|puesto|añadido|borrado|impreso|cancelado|creado'
const claims: readonly RegExp[] = [
  new RegExp(`(?<!\\p{L})i(?:'ve| have)?(?: just| already| now| successfully)* (?:${done})(?!\\p{L})`, 'iu'),
  new RegExp(`(?<!\\p{L})(?:has|have) been(?: successfully)? (?:${done})(?!\\p{L})`, 'iu'),
  new RegExp(
    `(?<!\\p{L})(?:ich habe?|habe ich|(?:wurde|ist)) (?:(?!nicht|kein)[^.!?]){0,80}?(?:${getan})(?!\\p{L})`,
    'iu',
  ),
  new RegExp(`(?<!\\p{L})(?:he|ha sido|se ha) (?:${hecho})(?!\\p{L})`, 'iu'),
]
/** What is written for the user to send says so of them. */
const drafts =
  /["“„«]|```|(?:^|\n)>|(?:^|\n)(?:subject|betreff|asunto)\s*:|(?:^|\n)(?:dear|hi|hello|hallo|liebe[r]?|hola) [^\n]{1,40},/iu
const opening = 240

export const notDone = 'I can’t do that from here, so nothing has been done. I can help you with the words for it.'

/** The reply says that it has done what takes more than words, which only a feature or a tool can do. */
export function claimsDeed(order: string, reply: string): boolean {
  if (!orders.some((pattern) => pattern.test(oneLine(order)))) return false
  const start = reply.slice(0, opening).replaceAll('’', "'")
  return !drafts.test(reply) && claims.some((pattern) => pattern.test(start))
}
