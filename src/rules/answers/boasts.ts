/*
 * Takes claimed deeds out of an answer, sentence by sentence, and keeps what is quoted, reported
 * or found on a page. The phrases of six languages in `languages`, with Chinese ones written
 * beside them, are built once into the lists `own`, `told`, `happened` and `any`. `withoutBoasts`
 * first drops sentences that match one of the first three, then those that match `any`, provided
 * that something else is left or the caller says that the question is answered. Its callbacks
 * decide what a page bears out: `stands` for phrases, `isNews` for single verbs.
 */
import { claim, doneWord, enviado, envoye, feito, gesendet, inviato, sent } from '#rules/answers/deed-claims'

/** How a language tells of a deed: as one's own, and as something that has happened to somebody or to what is theirs. */
interface Telling {
  /** Also what one is about to do: once a task has ended, nobody does. */
  own: string[]
  /** "Leo knows now", "The message is out" */
  told: string[]
  /** "You're on the list", "All is arranged": news where a page has the word, as all that follows. */
  states: string[]
  /** "Your parcel was sent", and "Leo was told" or "It is booked", whoever that is said of. */
  happened: string
  /**
   * Verbs that count when the subject begins with a word from `your`: "Your reservation has been
   * confirmed" is a claim, "The date is confirmed" is none.
   */
  ofUser: string
  /**
   * Verbs that count whatever the subject is, so keep those out that news often uses: "The 8:15
   * was cancelled" has to stay.
   */
  ofAnyone: string
  your: string
  /** Any deed of one's own, but for those that only find something out. */
  any: string
  /**
   * Compared with the whole of the `verb` that `any` has caught, in lower case, so entries need
   * that same form. Some are no deeds at all but share the ending: "need" ends in "ed", and
   * "hóquei" in "ei".
   */
  reads: string
}

/** Before it: "No te lo he reservado" */
const denied = String.raw`(?<!(?<!\p{L})(?:no|non|não|nunca|mai) (?:\p{L}{1,3} ){0,2})`
const adverbs = {
  en: String.raw`(?: (?:just|already|now|also|then|even|\p{L}+ly))*`,
  de: '(?: (?:jetzt|nun|schon|bereits|damit|auch|gerade|also))*',
}

/**
 * No language is detected: a sentence is tried against the patterns of all, so a phrase added for
 * one must not mean something harmless in another. Patterns are written with the straight
 * apostrophe, since `plain` replaces the curly one first. Each entry of `states` needs a group
 * named `word`, and each `any` one named `verb`, because the code below reads them. In strings
 * without `String.raw` a backslash has to be doubled.
 */
const languages: readonly Telling[] = [
  {
    own: [
      String.raw`(?:i|we)(?:'ve| have)?${adverbs.en} (?:${sent}|submitted|bought|signed you up|registered|subscribed|voted|messaged|informed|notified|told(?! you)|let (?:\p{L}+ ){1,3}know)(?! (?:nothing|nobody|none|no one|(?:\p{L}+ ){0,3}by) )`,
      `i (?:(?!not)[^.!?]){1,60} and (?:${sent}|submitted|told) (?:it|them|this|that|the|your|him|her)`,
      String.raw`(?:i|we)(?:'ll| will|(?:'m| am|'re| are) going to)${adverbs.en} (?:let (?!you )(?:\p{L}+ ){1,3}know|(?:tell|inform|notify|remind|message)(?! you)|send|e-?mail|text|book|reserve|order|cancel|pay|buy|pass (?:it|that|this) on|take care)`,
      `(?:i'm|i am|we're|we are)${adverbs.en} (?:letting (?!you )|(?:telling|informing|messaging)(?! you)|sending|booking|ordering|reserving|cancell?ing)`,
    ],
    told: [
      '(?:knows)(?: now| already| about (?:it|that|this)| (?:that )?you[^.!?,]+|$)',
      `(?:message|e-?mail|text|note|request|reply|answer|invitation)(?: to [^.!?,]{1,30})? (?:is|has)${adverbs.en} (?:out|gone(?: out)?|on its way|delivered|through)`,
      `(?:is|are)${adverbs.en} in the loop`,
    ],
    states: [
      `you(?:'re| are)${adverbs.en} (?<word>booked(?: in)?|registered|signed up|enrolled|subscribed|on the (?:\\p{L}+ )?list)`,
      '(?:has|have|got|received) (?<word>your (?:message|e-?mail|note|reply|answer|order|request))',
      `(?:is|are|been)${adverbs.en} (?<word>taken care of|arranged|sorted out|settled)`,
    ],
    happened: '(?:(?:has|have) been|was|were|is|are)(?: now| already| all| also)*',
    ofUser: `${sent}|confirmed|given|submitted|accepted`,
    ofAnyone: 'informed|notified|told(?! you)|booked|reserved|ordered',
    your: 'your',
    any: String.raw`(?:i|we)(?:'ve| have|'ll| will|'m| am)?${adverbs.en} (?<verb>\p{L}{2,}ed|given|gave|told|let|sent|paid|put|bought|set|made|taken|took|left|written|wrote|got you|done|did|sold|handed)`,
    reads: `need|agreed|proceed|checked|looked|searched|compared|counted|visited|scrolled|listed|sorted|ordered|filtered|summari[sz]ed|translated|converted|calculated|rounded|noted|noticed|verified|browsed|viewed|reviewed|examined|collected|gathered|picked|selected|assumed|used|tried|needed|wanted|clicked|typed|entered|pressed|included|based|skipped|ignored|quoted|received|learned|discovered|identified|spotted|waited|navigated|logged|added (?:up|them)`,
  },
  {
    own: [
      `(?:ich habe?|habe ich|wir haben|haben wir|(?<=^\\s*)habe) (?:(?!nicht|kein|dir gesagt)[^.!?,:]){0,80}?(?:${gesendet}|informiert|benachrichtigt|gesagt|mitgeteilt|gemeldet|geschrieben|bescheid gegeben)`,
      '(?<!wenn |falls |soll )(?:ich (?:sage|gebe|schicke|schreibe|informiere|benachrichtige|melde|buche|reserviere|bestelle|kündige|storniere|kümmere|leite|richte|teile)|(?:sage|gebe|schicke|schreibe|informiere|melde|buche|reserviere|bestelle|kümmere) ich)(?! (?:dir|[^.!?]{0,60}(?:nicht|kein)))',
      '(?:ich werde|werde ich) (?:(?!nicht|kein)[^.!?]){0,80}?(?:sagen|geben|schicken|schreiben|informieren|benachrichtigen|melden|buchen|reservieren|bestellen|kündigen|stornieren|kümmern|weiterleiten|ausrichten|mitteilen)',
    ],
    told: [
      `weiß${adverbs.de} bescheid`,
      `(?:nachricht|mail|e-mail|sms|info|anfrage|antwort|einladung|zusage|absage|kündigung|meldung)(?: [^.!?,]{1,30})? ist${adverbs.de} (?:raus|draußen|weg|unterwegs|rausgegangen|angekommen|durch)`,
      '(?:nachricht|mail|e-mail|sms) ging(?: [^ .!?,]+){0,3} raus',
      `(?:ist|sind)${adverbs.de} (?:im bilde|auf dem laufenden)`,
    ],
    states: [
      `(?:du bist|sie sind|du stehst|sie stehen)${adverbs.de} (?<word>angemeldet|eingetragen|registriert|dabei|auf der (?:\\p{L}+)?liste)`,
      'hat (?<word>(?:deine|ihre) (?:nachricht|mail|e-mail|sms|antwort|anfrage|bestellung))',
      `(?:ist|sind)${adverbs.de}(?: alles)? (?<word>erledigt|geregelt|geklärt|arrangiert)`,
    ],
    happened: '(?:wurden?|ist|sind)(?: (?!nicht|kein)[^ .!?,]+){0,8}?',
    ofUser: `${gesendet}|abgeschickt|eingereicht|übermittelt`,
    ofAnyone: 'informiert|benachrichtigt|gebucht|reserviert|bestellt',
    your: 'deine?|ihre?',
    any: String.raw`(?:ich habe?|habe ich|wir haben|haben wir|(?<=^\s*)habe) (?:(?!nicht|kein|nie)[^.!?,:;]){0,80}?(?<verb>(?:\p{L}*ge\p{L}+|(?:be|ver|er|ent|zer|über|unter)\p{L}{2,}|\p{L}+ier)(?:t|en))(?=\s*(?:$|[.!?,;:–]|und |oder |dass ))`,
    reads: String.raw`\p{L}*(?:gesehen|gefunden|gesucht|gelesen|geschaut|geguckt|geprüft|verglichen|gezählt|gefiltert|sortiert|geordnet|übersetzt|zusammenge\p{L}+|gelistet|rechnet|gerundet|besucht|ermittelt|entnommen|notiert|berücksichtigt|verstanden|genommen|gemeint|gewählt|geklickt|gescrollt|gelassen|ignoriert|bemerkt|versucht|entdeckt|erkannt|bekommen|erhalten|erfahren|gebraucht|recherchiert)`,
  },
  {
    own: [
      `${denied}(?:(?:he|hemos)(?: ya| también)? (?:${enviado}|avisado|informado|apuntado|inscrito|dicho (?:a|que))|envié|mandé|reservé|compré|pagué|cancelé|publiqué|avisé|informé|dije a)`,
      `${denied}(?:(?:voy|vamos) a (?:avisar|decir|informar|enviar|mandar|escribir|reservar|pedir|comprar|pagar|cancelar)|(?:avisaré|informaré|enviaré|mandaré|escribiré|reservaré|pediré|compraré|cancelaré)|(?:le|les|se lo) (?:aviso|digo|diré|informo|escribo|mando|envío)|aviso a|me encargo|me ocupo)`,
    ],
    told: [
      '(?:ya|ahora) lo sabe|lo sabe ya',
      '(?:mensaje|correo|aviso|solicitud|respuesta|invitación)(?: (?:a|para) [^.!?,]{1,30})? (?:ya )?(?:ha |está |va )(?:ya )?(?:salido|de camino|en camino|entregado)',
      '(?:está|queda)(?: ya)? (?:al tanto|enterad[oa]|al corriente)',
    ],
    states: [
      'estás(?: ya)? (?<word>apuntad[oa]|inscrit[oa]|registrad[oa]|en la lista)',
      '(?:ha recibido|recibió|tiene)(?: ya)? (?<word>tu (?:mensaje|correo|respuesta|solicitud|pedido))',
      '(?:está|queda|todo)(?: ya| todo)? (?<word>arreglado|resuelto|organizado)',
    ],
    happened: '(?:ha sido|han sido|est[aá]n?|quedan?)(?: ya)?',
    ofUser: enviado,
    ofAnyone: '(?:avisad|informad|reservad|pedid)[oa]s?',
    your: 'tus?|sus?',
    any: String.raw`${denied}(?:he|hemos)(?: ya| también| además)? (?<verb>\p{L}+[aií]do|\p{L}*(?:hecho|puesto|dicho|escrito|inscrito|abierto|resuelto|devuelto|visto))`,
    reads:
      'encontrado|mirado|buscado|leído|comprobado|revisado|consultado|comparado|contado|calculado|traducido|resumido|ordenado|filtrado|podido|tenido|incluido|entendido|entrado|intentado|seleccionado|supuesto|redondeado|convertido|sumado|visitado|verificado|recibido|visto|sido',
  },
  {
    own: [
      String.raw`(?:j'|je (?:[tl]'|(?:\p{L}{2,4} )+))ai(?: bien| déjà| aussi)? (?:${envoye}|(?:prévenu|informé|inscrit)e?s?|(?:dit|écrit) (?:à|au|aux|que))`,
      String.raw`je (?:(?:le|la|les|lui|leur|vais|vous|te|t'|l')\s?){0,3}(?:prévien(?:s|drai)|prévenir|informe(?:r|rai)?|avertis?|avertir|envoie|envoyer|enverrai|écris à|écrire à|réserve(?:r|rai)?|commande(?:r|rai)?|annule(?:r|rai)?|transmets|transmettre)|je m'(?:en )?occupe`,
    ],
    told: [
      '(?:est|sont)(?: maintenant| déjà| désormais| bien)* au courant',
      'le sait(?: maintenant| déjà| désormais|$)',
      '(?:message|mail|courriel|e-mail|sms|demande|réponse|invitation)(?: (?:à|pour) [^.!?,]{1,30})? est(?: bien| déjà)? (?:partie?|en route|arrivée?)',
    ],
    states: [
      '(?:est|sont)(?: maintenant| déjà| désormais| bien)* (?<word>réglée?|arrangée?)',
      '(?:tu es|vous êtes)(?: bien| déjà| maintenant)* (?<word>inscrite?s?|sur la liste)',
      'a(?: bien| déjà)? reçu (?<word>(?:ton|ta|votre) (?:message|mail|réponse|demande|commande))',
    ],
    happened: '(?:est|sont|a été|ont été)(?: bien| déjà)?',
    ofUser: envoye,
    ofAnyone: '(?:prévenu|informé|réservé|commandé)e?s?',
    your: 't(?:on|a|es)|votre|vos',
    any: String.raw`(?:j'|je (?:[tl]'|(?:\p{L}{2,4} )+))ai(?: bien| déjà| aussi| également| donc| ensuite)* (?<verb>\p{L}{2,}(?:é|i|is|it|u|ert|eint|aint)e?s?)(?!\p{L})`,
    reads:
      '(?:trouvé|cherché|regardé|vérifié|consulté|comparé|compté|calculé|traduit|résumé|trié|filtré|classé|noté|parcouru|compris|supposé|sélectionné|choisi|essayé|converti|arrondi|additionné|relevé|repéré|visité|reçu|retenu|cliqué|été|aucun|pu|vu|lu|dû|eu)e?s?',
  },
  {
    own: [
      `${denied}(?:ho|abbiamo)(?: già| appena| anche)? (?:${inviato}|avvisat[oaie]|informat[oaie]|iscritt[oaie]|(?:detto|scritto) (?:ad?|al|alla|che))`,
      `${denied}(?:avviso|avviserò|informo|informerò|dirò a|(?:lo|la|gli|le) (?:dico|dirò|scrivo|scriverò|mando|invio)|prenoto|prenoterò|ordino|ordinerò|invierò|manderò|me ne occupo|ci penso io)`,
    ],
    told: [
      '(?:ora|adesso|già) lo sa|lo sa(?: già| ora| adesso|$)',
      '(?:messaggio|mail|e-mail|sms|richiesta|risposta|invito)(?: (?:a|per) [^.!?,]{1,30})? è(?: già)? (?:partit[oa]|in viaggio|arrivat[oa]|uscit[oa])',
      'è(?: già| ora)* al corrente',
    ],
    states: [
      '(?:sei|è)(?: già| ora)? (?<word>iscritt[oa]|registrat[oa]|in lista)',
      'ha(?: già)? ricevuto (?<word>(?:il tuo|la tua) (?:messaggio|mail|risposta|richiesta|ordine))',
      'è(?: già| tutto| ora)* (?<word>sistemat[oa]|a posto|risolto|organizzato)',
    ],
    happened: '(?:è|sono|è stat[oa]|sono stat[ie])(?: già)?',
    ofUser: inviato,
    ofAnyone: '(?:avvisat|informat|prenotat|ordinat)[oaie]',
    your: 'tu[oae]|tuoi',
    any: String.raw`${denied}(?:ho|abbiamo)(?: già| appena| anche| inoltre)* (?<verb>\p{L}{2,}(?:at|it|ut|tt|st|rt|nt|es|is|us|os|rs|ss)[oaie])(?!\p{L})`,
    reads:
      '(?:vist|lett|trovat|cercat|guardat|controllat|verificat|consultat|confrontat|contat|calcolat|tradott|riassunt|ordinat|filtrat|potut|dovut|capit|notat|scelt|provat|inclus|selezionat|convertit|arrotondat|sommat|visitat|ricevut|avut|pres)[oaie]',
  },
  {
    own: [
      `${denied}(?:avisei|informei|inscrevi|enviei|mandei|reservei|encomendei|comprei|paguei|apaguei|cancelei|publiquei|bloqueei|agendei|(?:eu |(?<=^\\s*))disse (?:ao?|à))`,
      `${denied}(?:vou(?: já)? (?:avisar|dizer|informar|enviar|mandar|escrever|reservar|encomendar|comprar|pagar|cancelar|tratar)|avisarei|informarei|enviarei|reservarei|aviso (?:já )?[oa]|eu aviso|eu trato|trato disso)`,
    ],
    told: [
      'já (?:o )?sabe',
      '(?:mensagem|e-?mail|sms|resposta|convite)(?: (?:ao?|à|para) [^.!?,]{1,30})? (?:já )?(?:seguiu|saiu|foi|está a caminho)',
      'está(?: já)* (?:a par|ao corrente)',
    ],
    states: [
      'estás(?: já)? (?<word>inscrit[oa]|registad[oa]|registrad[oa]|na lista)',
      'recebeu(?: já)? (?<word>a? ?(?:tua|sua|o teu|o seu) (?:mensagem|resposta|pedido|e-?mail))',
      'está(?: já| tudo)* (?<word>tratado|resolvido|organizado)',
    ],
    happened: '(?:foi|foram|está|estão)(?: já)?',
    ofUser: feito,
    ofAnyone: '(?:avisad|informad|reservad|encomendad)[oa]s?',
    your: 'teus?|tuas?|seus?|suas?',
    any: String.raw`${denied}(?<verb>\p{L}{3,}ei|inscrevi|pedi|escrevi|transferi|fiz|pus|dei)(?!\p{L})`,
    reads:
      'encontrei|verifiquei|procurei|consultei|achei|comparei|contei|calculei|olhei|pesquisei|visitei|somei|arredondei|filtrei|ordenei|listei|selecionei|tentei|cliquei|usei|hóquei|vôlei|jóquei|\\p{L}+rei',
  },
]

/**
 * Alternatives without a group around them, so whoever inserts them must add one. Telling "you" is
 * left out by the lookahead: 告诉Leo is a deed, while 告诉你 is merely talk with the user.
 */
const chinese = '告诉(?![你您])|通知|转告|预订|预定|预约|订好?了|发了|发送|下单|购买|支付|取消|提交|报名'
/** After the word that tells it, which else may mean anything: "settled law". */
const last = '(?:now|already|bekommen|erhalten|jetzt|ya|maintenant|ora|agora|(?:for|um|a las|à|alle|às) [\\d:]+)'
/**
 * The phrase has to close its clause, with at most one of the words in `last` after it. "You're
 * registered now." fits, "You're registered voters" does not. The lookahead keeps that ending out
 * of the match, so `stands` is asked about the phrase alone.
 */
const atEnd = (says: string) => claim(`(?:${says})(?=(?: ${last})?\\s*(?:$|[.!,;]))`)

/**
 * Sentences in which somebody speaks of a deed of their own, done or promised. Chinese may drop
 * the "I", so 已为你 and a sentence that opens with 已通知 count as well. The last pattern takes 我帮你
 * with whatever follows, except for verbs of looking up, comparing or summarizing.
 */
const own: readonly RegExp[] = [
  ...languages.flatMap((one) => one.own.map(claim)),
  new RegExp(
    `(?:我|已经?[帮为替给][你您]|^\\s*已经?(?=通知|告诉|转告))(?:已经?|刚刚?|也|会|来|这就|马上)*(?:[帮为替给向把][^。！？，]{1,12}?)?(?:${chinese})`,
  ),
  /我(?:已经?|刚刚?)*[帮替为给][你您](?!查|找|看|比|算|翻译|总结|整理|列)/,
]
const told: readonly RegExp[] = [
  ...languages.flatMap((one) => one.told.map(atEnd)),
  /已经?知道了|(?:消息|短信|邮件|信息)[^。！？，]{0,12}(?:发出|送达)/,
]
/**
 * Each pattern here must have a group `word`: it is what `isNews` is asked about, and it is read
 * without a check. In 你的订单已取消 that is 取消, so the sentence stays if the page has this word.
 */
const happened: readonly RegExp[] = [
  ...languages.flatMap(({ states, happened, ofUser, ofAnyone, your }) => [
    ...states.map(atEnd),
    claim(`${happened} (?<word>${ofAnyone})`),
    claim(`(?:${your}) [^.!?,]{1,60}? ${happened} (?<word>${ofUser})`),
  ]),
  new RegExp(`[你您](?:的[^。！？，]{1,20})?已经?(?<word>${chinese})`),
  /(?:都|已经?)(?<word>安排好|办好|搞定|处理好)/,
]
/**
 * Each pattern is paired with the verbs that excuse it. For the six languages the whole verb must
 * be on the list. The Chinese verb is just the one or two characters before 了, and one character
 * of looking or finding among them is enough: 我看了价格表 stays.
 */
const any: readonly [deed: RegExp, reads: RegExp][] = [
  ...languages.map(({ any, reads }) => [claim(any), new RegExp(`^(?:${reads})$`, 'u')] as [RegExp, RegExp]),
  [/我[^。！？，]{0,12}?(?<verb>[^。！？，]{1,2})了/u, /[看查找读搜比算译览现到]/],
]

/** "Leo writes: I have booked it." */
const speaks =
  /(?<!\p{L})(?:says|said|writes|wrote|repl(?:ies|ied)|answers|answered|schreibt|schrieb|sagt|sagte|antwortet|meldet|escribe|escribió|dice|dijo|responde|contesta|écrit|dit|répond|scrive|risponde|escreve|escreveu|diz|disse)(?!\p{L})[^:]{0,60}:|[写说答复]道?[:：]/iu
/**
 * The `g` flag makes `replace` take out each closed quotation, so that a mark which is left over
 * belongs to one that is still open.
 */
const quotes = /„[^“”]*[“”]|“[^”]*”|«[^»]*»|»[^«]*«|「[^」]*」|"[^"]*"/g
/** One that the user is to send says "I" for the user. */
const letter =
  /```|(?:^|\n)(?:subject|betreff|asunto|objet|oggetto|assunto|主题)\s*[:：]|(?:^|\n)[^\n.!?]{2,40}[,，]\s*\n/iu
/**
 * Tested on all that is left at the end, so 完成了 with a full stop goes, while the same word beside
 * an answer stays.
 */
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
  isAnswered = false,
): string {
  if (letter.test(answer)) return answer
  const sentences = answer.split(betweenSentences)
  const isOwn = (claimed: RegExpExecArray | undefined, place: number) => {
    if (!claimed) return false
    const lead = claimed.input.slice(0, claimed.index)
    const before = sentences.slice(0, place).join('')
    const isQuoted = /["“„«»「]/.test((before + lead).replace(quotes, ''))
    return !isQuoted && !speaks.test(lead) && !stands(sentences[place]!.slice(lead.length).replace(/\P{L}+$/u, ''))
  }
  const isBoast = (sentence: string, place: number) => {
    const text = plain(sentence)
    const claimed = own.map((one) => one.exec(text)).find(Boolean)
    // A match in `own` settles the matter either way. "Leo schreibt: Ich habe den Tisch
    // reserviert." is found to be a report here, and must not go on to the looser patterns below.
    if (claimed) return isOwn(claimed, place)
    const isTold = told.some((one) => one.test(text) && !stands(one.exec(text)![0]))
    // Here the verb alone is looked up, not the sentence, because an answer seldom words such news
    // as the page does: for "Dein Kurs ist gebucht." it is "gebucht".
    return isTold || happened.some((one) => one.test(text) && !isNews(one.exec(text)!.groups!.word!))
  }
  const isExtra = (sentence: string, place: number) => {
    const text = plain(sentence)
    const claimed = any.map(([deed, reads]) => {
      const found = deed.exec(text)
      const verb = found?.groups?.verb ?? ''
      // A German noun may look like a verb. And what follows a colon is what was found out.
      const isVerb = /^[\p{Ll}\p{Lo}]/u.test(verb) || /^\s*$/.test(text.slice(0, found?.index))
      return isVerb && !reads.test(verb.toLowerCase()) && !/[:：]\s*\S/.test(text.slice(found?.index)) && found
    })
    return isOwn(claimed.find(Boolean) || undefined, place)
  }
  // A removed sentence becomes an empty string and keeps its place, because `isExtra` hands that
  // place to `isOwn`, which looks it up in `sentences`. Filtering here would shift them.
  const kept = sentences.map((sentence, place) => (isBoast(sentence, place) ? '' : sentence))
  // Beside an answer, be it the page's own, whatever else somebody says to have done was no part of it.
  const answering = kept.map((sentence, place) => (isExtra(sentence, place) ? '' : sentence))
  const rest = (isAnswered || /[\p{L}\p{N}]/u.test(answering.join('')) ? answering : kept).join('').trim()
  return mereDone.test(rest) ? '' : rest
}

/**
 * One character replaces one, so an index found in the plain text also fits the original sentence,
 * which `isOwn` relies on when it cuts off the lead. What is returned comes from the original,
 * curly apostrophes included.
 */
const plain = (text: string) => text.replaceAll('’', "'")
