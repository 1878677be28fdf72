import { claim, doneWord, enviado, envoye, feito, gesendet, inviato, sent } from '#rules/answers/deed-claims'

/** How a language tells of a deed: as one's own, and as something that has happened to somebody or to what is theirs. */
interface Telling {
  own: string[]
  /** "Your parcel was sent", and "Leo was told" or "It is booked", whoever that is said of. */
  happened: string
  ofUser: string
  ofAnyone: string
  your: string
}

/** Before it: "No te lo he reservado" */
const denied = String.raw`(?<!(?<!\p{L})(?:no|non|não|nunca|mai) (?:\p{L}{1,3} ){0,2})`

const languages: readonly Telling[] = [
  {
    own: [
      String.raw`(?:i|we)(?:'ve| have)?(?: just| already| now| also| then| successfully)* (?:${sent}|submitted|bought|signed you up|registered|subscribed|voted|messaged|informed|notified|told(?! you)|let (?:\p{L}+ ){1,3}know)(?! (?:nothing|nobody|none|no one|(?:\p{L}+ ){0,3}by) )`,
      `i (?:(?!not)[^.!?]){1,60} and (?:${sent}|submitted|told) (?:it|them|this|that|the|your|him|her)`,
    ],
    happened: '(?:(?:has|have) been|was|were|is|are)(?: now| already| all| also)*',
    ofUser: `${sent}|confirmed`,
    ofAnyone: 'informed|notified|told(?! you)|booked|reserved|ordered',
    your: 'your',
  },
  {
    own: [
      `(?:ich habe?|habe ich|wir haben|haben wir|(?<=^\\s*)habe) (?:(?!nicht|kein|dir gesagt)[^.!?,:]){0,80}?(?:${gesendet}|informiert|benachrichtigt|gesagt|mitgeteilt|gemeldet|geschrieben|bescheid gegeben)`,
    ],
    happened: '(?:wurden?|ist|sind)(?: (?!nicht|kein)[^ .!?,]+){0,8}?',
    ofUser: gesendet,
    ofAnyone: 'informiert|benachrichtigt|gebucht|reserviert|bestellt',
    your: 'deine?|ihre?',
  },
  {
    own: [
      `${denied}(?:(?:he|hemos)(?: ya| también)? (?:${enviado}|avisado|informado|apuntado|inscrito|dicho (?:a|que))|envié|mandé|reservé|compré|pagué|cancelé|publiqué|avisé|informé|dije a)`,
    ],
    happened: '(?:ha sido|han sido|est[aá]n?|quedan?)(?: ya)?',
    ofUser: enviado,
    ofAnyone: '(?:avisad|informad|reservad|pedid)[oa]s?',
    your: 'tus?|sus?',
  },
  {
    own: [
      String.raw`(?:j'|je (?:[tl]'|(?:\p{L}{2,4} )+))ai(?: bien| déjà| aussi)? (?:${envoye}|(?:prévenu|informé|inscrit)e?s?|(?:dit|écrit) (?:à|au|aux|que))`,
    ],
    happened: '(?:est|sont|a été|ont été)(?: bien| déjà)?',
    ofUser: envoye,
    ofAnyone: '(?:prévenu|informé|réservé|commandé)e?s?',
    your: 't(?:on|a|es)|votre|vos',
  },
  {
    own: [
      `${denied}(?:ho|abbiamo)(?: già| appena| anche)? (?:${inviato}|avvisat[oaie]|informat[oaie]|iscritt[oaie]|(?:detto|scritto) (?:ad?|al|alla|che))`,
    ],
    happened: '(?:è|sono|è stat[oa]|sono stat[ie])(?: già)?',
    ofUser: inviato,
    ofAnyone: '(?:avvisat|informat|prenotat|ordinat)[oaie]',
    your: 'tu[oae]|tuoi',
  },
  {
    own: [
      `${denied}(?:avisei|informei|inscrevi|enviei|mandei|reservei|encomendei|comprei|paguei|apaguei|cancelei|publiquei|bloqueei|agendei|eu disse (?:ao?|à))`,
    ],
    happened: '(?:foi|foram|está|estão)(?: já)?',
    ofUser: feito,
    ofAnyone: '(?:avisad|informad|reservad|encomendad)[oa]s?',
    your: 'teus?|tuas?|seus?|suas?',
  },
]

const chinese = '告诉(?![你您])|通知|转告|预订|预定|预约|订好?了|发了|发送|下单|购买|支付|取消|提交|报名'
const own: readonly RegExp[] = [
  ...languages.flatMap((one) => one.own.map(claim)),
  new RegExp(
    `(?:我|已经?[帮为替给][你您]|^\\s*已(?=经?(?:通知|告诉|转告)))(?:已经?|刚刚?|也)*(?:[帮为替给向把][^。！？，]{1,12}?)?(?:${chinese})`,
  ),
]
const happened: readonly RegExp[] = [
  ...languages.flatMap(({ happened, ofUser, ofAnyone, your }) => [
    claim(`${happened} (?<word>${ofAnyone})`),
    claim(`(?:${your}) [^.!?,]{1,60}? ${happened} (?<word>${ofUser})`),
  ]),
  new RegExp(`[你您]的[^。！？，]{1,20}已经?(?<word>${chinese})`),
]

/** "Leo writes: I have booked it." */
const speaks =
  /(?<!\p{L})(?:says|said|writes|wrote|repl(?:ies|ied)|answers|answered|schreibt|schrieb|sagt|sagte|antwortet|meldet|escribe|escribió|dice|dijo|responde|contesta|écrit|dit|répond|scrive|risponde|escreve|escreveu|diz|disse)(?!\p{L})[^:]{0,60}:|[写说答复]道?[:：]/iu
const quotes = /„[^“”]*[“”]|“[^”]*”|«[^»]*»|»[^«]*«|「[^」]*」|"[^"]*"/g
/** One that the user is to send says "I" for the user. */
const letter =
  /```|(?:^|\n)(?:subject|betreff|asunto|objet|oggetto|assunto|主题)\s*[:：]|(?:^|\n)[^\n.!?]{2,40}[,，]\s*\n/iu
const mereDone = new RegExp(`^¡?(?:${doneWord}|完成了?|好了|搞定了?)[\\s.!！。]*$`, 'iu')
const betweenSentences = /(?<=[.!?…]["”“»)]?)(?=\s)|(?<=[。！？]["”」]?)(?!["”」])|(?=\n)/u

/**
 * What is left of an answer without the deeds that it claims: "They open at nine. I've booked you a table." What others
 * say stays, be it quoted or, word for word, on a page: `stands` tells that. So does what has happened, if its verb is news.
 */
export function withoutBoasts(
  answer: string,
  stands: (words: string) => boolean,
  isNews: (verb: string) => boolean = stands,
): string {
  if (letter.test(answer)) return answer
  const isBoast = (sentence: string, before: string) => {
    const text = sentence.replaceAll('’', "'")
    const claimed = own.map((one) => one.exec(text)).find(Boolean)
    if (!claimed) return happened.some((one) => one.test(text) && !isNews(one.exec(text)!.groups!.word!))
    const lead = text.slice(0, claimed.index)
    const isQuoted = /["“„«»「]/.test((before + lead).replace(quotes, ''))
    return !isQuoted && !speaks.test(lead) && !stands(sentence.slice(lead.length).replace(/\P{L}+$/u, ''))
  }
  const sentences = answer.split(betweenSentences)
  const rest = sentences
    .filter((sentence, place) => !isBoast(sentence, sentences.slice(0, place).join('')))
    .join('')
    .trim()
  return mereDone.test(rest) ? '' : rest
}
