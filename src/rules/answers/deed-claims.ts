import { saysItActed } from '#rules/answers/own-deeds'
import { anyOf } from '#rules/phrases'
import { oneLine } from '#rules/text'

/** How an order that takes more than words begins, how one says that it was done, and how one asks whether it was. */
interface Speech {
  orders: RegExp
  claims: RegExp[]
  /** "I've sent it", of what leaves the device or is gone: few say so of words. */
  own: RegExp
  asked: RegExp
}

const polite = anyOf(
  `please, hey, ok, can you, could you, would you, will you, and, now, bitte, kannst du, könntest du, würdest du, und, jetzt,
  por favor, puedes, podrías, y, ahora, s'il te plaît, peux-tu, pourrais-tu, et, maintenant, per favore, puoi, potresti, e, adesso, pode, podes, poderia, agora`,
).source
const order = (begins: string) => new RegExp(`^(?:(?:${polite})[\\s,]+)*(?:${begins})(?!\\p{L})`, 'iu')
const claim = (says: string) => new RegExp(`(?<!\\p{L})(?:${says})(?!\\p{L})`, 'iu')

/** "Book a table" is an order, and "Book recommendations" none. */
const object = `(?:me|us|him|her|them|it|this|that|these|an?|the|my|our|some|one|two|three|four|mum|mom|dad|\\d+)`
/** Names are written large: "Text Anna". */
const named =
  /^(?:.{0,30} )?(?:[Ee]-?mail|[Tt]ext|[Cc]all|[Pp]hone|[Rr]ing|[Mm]essage|[Aa]sk|[Tt]ell|[Ss]end|[Pp]ay|[Ii]nvite|[Ii]nform|[Nn]otify|[Ll]et(?= .{2,60} know)) (?!Me|Us)\p{Lu}\p{Ll}+/u

/** What is a deed also where somebody else has done it: "It is set on an island" is none. */
const sent = `sent|e-?mailed|texted|forwarded|booked|reserved|ordered|paid|scheduled|cancell?ed|deleted|printed|transferred|posted|published|renewed|blocked|unsubscribed|checked in`
const done = `${sent}|messaged|called|phoned|bought|turned|switched|set|added|created|placed|asked|told|updated|signed|subscribed|registered|checked|started|locked|closed|reopened|merged|commented|labell?ed|assigned|renamed|moved|uploaded|appended|inserted|marked|completed|saved|stored|noted|logged|ticked|crossed|jotted|removed (?:it|that|the reminder)`
const gesendet =
  'gesendet|geschickt|verschickt|gemailt|gebucht|reserviert|bestellt|gekauft|bezahlt|überwiesen|eingeschaltet|ausgeschaltet|eingestellt|eingetragen|gelöscht|gedruckt|storniert|gekündigt|verlängert|gepostet|blockiert'
const getan = `${gesendet}|geschrieben|angerufen|gefragt|gestellt|erstellt|angelegt|unterschrieben|gestartet|geschlossen|kommentiert|hinzugefügt|hochgeladen|umbenannt|geändert|abgehakt|gespeichert|notiert|vermerkt|gestrichen`
const enviado = '(?:enviad|mandad|reservad|pedid|comprad|pagad|encendid|apagad|borrad|cancelad|publicad|bloquead)[oa]s?'
const hecho = `${enviado}|llamado|puesto|añadido|creado|impreso|cerrado|comentado|agregado|subido|cambiado|marcado|guardado|anotado|apuntado|registrado|tachado|quitado el recordatorio`
const envoye =
  '(?:envoyé|commandé|réservé|acheté|payé|allumé|éteint|annulé|supprimé|imprimé|publié|bloqué|transféré)e?s?'
const inviato =
  '(?:prenotat|ordinat|mandat|inviat|comprat|pagat|acces|spent|annullat|cancellat|stampat|pubblicat|bloccat)[oaie]'
const feito =
  '(?:enviad|mandad|reservad|encomendad|comprad|ligad|desligad|apagad|cancelad|impress|publicad|bloquead|agendad)[oa]s?|pag[oa]s?'

const languages: readonly Speech[] = [
  {
    orders: order(
      `e-?mail|remind|unsubscribe|(?:text|sms|message|call|phone|ring|send|forward|book|reserve|order|buy|pay|set|schedule|cancel|delete|print|transfer|play|renew|sign|block|lock|start|stop) ${object}|turn (?:on|off|down|up) ${object}|turn .{1,60} (?:on|off)|switch (?:on|off) ${object}|dim ${object}|lights? (?:on|off)|put .{1,80} (?:in|into|on|to) (?:my|the|our)|(?:add|enter) .{1,80} calendar|post (?:on|to|this|that|it)|check (?:me )?in|update my (?:\\p{L}+ )?(?:profile|headline|status|account|address|password)|play some`,
    ),
    claims: [
      claim(`i(?:'ve| have)?(?: just| already| now| successfully)* (?:${done}|let|got you)`),
      claim(`(?:(?:has|have) been|(?:you|it|they)'ve been)(?: now| all| already| successfully)* (?:${done})`),
      claim(`(?:is|are|was|were|(?:you|it|they)'(?:re|s))(?: being| now| all| already| successfully)* (?:${sent})`),
      claim(
        `(?:is|are)(?: already| now)? (?:on (?:its|their|the) way|live on|in your cart)|(?:is|are) now (?:on|off|set|at)|now (?:reads|playing)`,
      ),
      /^playing /i,
    ],
    own: claim(`i(?:'ve| have)?(?: just| already| now| also| successfully)* (?:${sent})(?! (?:\\p{L}+ ){0,3}by)`),
    asked: claim(
      `did(?:n't)? you(?! (?:know|see|hear|read|mean|like|think|notice))|send|${sent}|set|saved|added|removed|gone|went|out|through|(?:go|goes) off|arrived?|delivered|received?|reach(?:ed)?|g[eo]t (?:it|that|this|my|the)|still (?:on|set|there|stands?|planned)|worked|did (?:it|that) work`,
    ),
  },
  {
    orders: order(
      `schicke?|sende?|maile?|ruf|rufe|frage? \\p{L}+,? (?:ob|nach|wann)|buche?|reserviere?|bestelle?|kaufe?|bezahle?|überweise?|schalte?|stelle?|trage?|lösche?|drucke?|erinnere?|storniere?|kündige?|verlängere?|spiele?|poste?|blockiere?|leg|lege|mach(?:e)? .{1,60} (?:an|aus)|licht (?:an|aus)|schreibe? .{1,80}(?:mail|nachricht|sms)|schreibe? \\p{L}+, dass|sage? \\p{L}+, dass`,
    ),
    claims: [
      claim(`(?:ich habe?|habe ich) (?:(?!nicht|kein)[^.!?]){0,80}?(?:${getan})`),
      claim(`(?:wurden?|ist|sind) (?:(?!nicht|kein)[^.!?]){0,80}?(?:${gesendet})`),
      claim('(?:ist|sind) (?:jetzt|nun) (?:an|aus)|(?:ist|sind)(?: schon| jetzt)? (?:unterwegs|im warenkorb)'),
    ],
    own: claim(`(?:ich habe?|habe ich) (?:(?!nicht|kein)[^.!?]){0,80}?(?:${gesendet})`),
    asked: claim(
      `${gesendet}|gestellt|gespeichert|notiert|raus|rausgegangen|weg|durch|angekommen|bekommen|gekriegt|erhalten|geklappt|drin|noch (?:an|da|geplant)|bescheid|(?:steht|gilt|bleibt|klingelt|läuft) [^.!?]{0,40}noch`,
    ),
  },
  {
    // "Mándasela a Luis", "resérvalo": who and what may stand within the verb.
    orders: order(
      '(?:env[ií]a|m[aá]nda|ll[aá]ma|res[eé]rva|p[ií]de|c[oó]mpra|p[aá]ga|enci[eé]nde|ap[aá]ga|p[oó]n|b[oó]rra|impr[ií]me|canc[eé]la|publ[ií]ca|bloqu[eé]a)(?:[mts]e|nos)?(?:l[aeo]s?)?|recuérdame(?:l[ao]s?)?',
    ),
    claims: [
      claim(`(?:he|ha sido|han sido|se ha)(?: ya)? (?:${hecho})`),
      claim(`(?:est[aá]n?|quedan?)(?: ya)? (?:${enviado}|en camino)`),
    ],
    own: claim(`(?:ya )?(?:te |lo |la |le |se )*he(?: ya)? ${enviado}`),
    asked: claim(
      `${enviado}|enviaste|mandaste|guardaste|borraste|reservaste|pusiste|puest[oa]|guardad[oa]|programad[oa]|sali[óo]|lleg(?:[óo]|ado)|recibi(?:[óo]|do)|(?:envi|mand|guard|borr)ó|funcionó|sigue`,
    ),
  },
  {
    orders: order(
      'envoie|commande|réserve|appelle|achète|paie|allume|éteins|mets|annule|supprime|imprime|publie|bloque|transfère|préviens|informe|déplace|décale',
    ),
    claims: [
      claim(
        `j'ai(?: bien| déjà)? (?:${envoye}|(?:appelé|prévenu|informé|déplacé|décalé|enregistré|noté|coché)e?s?|ajouté|créé|mis|retiré le rappel)`,
      ),
      claim(`(?:est|sont|a été|ont été)(?: bien| déjà| maintenant)? (?:${envoye}|en route)`),
    ],
    own: claim(`(?:j'|je l')ai(?: bien| déjà| aussi)? ${envoye}`),
    asked: claim(
      `(?:${envoye}|partie?s?|arrivée?s?|reçue?s?|enregistrée?s?|notée?s?|mise?s?|programmée?s?|ajoutée?s?|passée?s?)|marché|toujours (?:là|prévue?|active?)`,
    ),
  },
  {
    orders: order(
      'prenota|ordina|manda|invia|chiama|compra|paga|accendi|spegni|metti|annulla|cancella|stampa|pubblica|blocca',
    ),
    claims: [
      claim(
        `ho(?: già| appena)? (?:${inviato}|chiamato|messo|aggiunto|creato|salvato|annotato|segnato|appuntato|registrato|impostato|(?:tolto|rimosso|spostato) il promemoria)`,
      ),
      claim(`(?:è|sono|è stat[oa]|sono stat[ie])(?: già| ora)? (?:${inviato}|in arrivo)`),
    ],
    own: claim(`(?:l')?ho(?: già| appena| anche)? ${inviato}`),
    asked: claim(
      `${inviato}|partit[oa]|arrivat[oa]|ricevut[oa]|salvat[oa]|impostat[oa]|aggiunt[oa]|mess[oa]|uscit[oa]|funzionato|ancora (?:attiv[oa]|lì)`,
    ),
  },
  {
    orders: order(
      '(?:(?:envi|mand|deslig|reserv|encomend|compr|apag|cancel|bloquei|agend|imprim|public|lig|pag)(?:a|e|ar|ir)|(?:desli|apa|li|pa)gue|publique) (?:uma?|[oa]s?|ao|à|para|meus?|minhas?|\\d+)',
    ),
    claims: [
      claim(
        '(?:enviei|mandei|liguei|desliguei|reservei|encomendei|comprei|paguei|apaguei|cancelei|publiquei|bloqueei|agendei|adicionei|criei|guardei|salvei|anotei|registrei|marquei|(?:tirei|removi) o lembrete)',
      ),
      claim(`(?:foi|foram|está|estão)(?: já| agora)? (?:${feito}|a caminho)`),
    ],
    own: claim('(?:enviei|mandei|reservei|encomendei|comprei|paguei|cancelei|publiquei|bloqueei|agendei)'),
    asked: claim(
      `${feito}|enviou|mandou|guardou|salvou|reservou|chegou|saiu|recebeu|salv[oa]|marcad[oa]|adicionad[oa]|funcionou|ainda está`,
    ),
  },
]

/** "Delete the last sentence": that is done in words. */
const ofWords =
  /(?<!\p{L})(?:sentences?|paragraphs?|words?|lines?|titles?|headings?|poems?|essays?|sections?|bullets?|commas?|letters?|cv|table of|sätze?|satz|absatz|absätze|wort|wörter|zeilen?|überschrift|frase|párrafo|palabra|phrase|paragraphe|mot|riga|parola|parágrafo|palavra|linha)(?!\p{L})/iu

/** What is written for the user to send says so of them. */
const letter =
  '(?:^|\\n)(?:(?:subject|betreff|asunto|objet|oggetto)\\s*:|(?:dear|hi|hello|hallo|liebe[r]?|hola|bonjour|ciao) [^\\n]{1,40},)'
const drafts = new RegExp(`["“„«][^"“”„«»]{25}|\`\`\`|(?:^|\\n)>|${letter}`, 'iu')
export const isDraft = (reply: string): boolean => drafts.test(reply)

/** "I can't book it. Once it is booked …" */
const refuses = claim(
  "(?:can't|cannot|can not|unable|kann (?:ich )?(?:\\p{L}+ ){0,3}(?:nicht|keine?n?)|no puedo|ne peux pas|non posso|não (?:posso|consigo))",
)
const opening = 240

export const saysItCannot = (reply: string): boolean => refuses.test(reply.slice(0, opening).replaceAll('’', "'"))

const lacks = claim(
  "i(?:'m| am)?(?: sorry,? but i)?(?: really| currently)? (?:can't|cannot|can not|unable|not able|don't have|do not have|have no)|can(?:'t|not) be|(?:ich kann|kann ich|ich habe|können|lassen sich) (?:\\p{L}+ ){0,5}(?:nicht|keine?n?)|no (?:puedo|tengo|se pueden?)|ne (?:peux|peut|peuvent) pas|n'ai pas|non (?:posso|ho|si può|si possono|possono)|não (?:posso|consigo|tenho|podem?)",
)
const lacksElsewhere = /我(?:无法|不能|没办法|没有)[^。！？]{0,12}(?:这里|直接|访问)|我(?:在?这里|目前)(?:无法|不能)/
/** "Here", "directly": it isn't the matter that keeps the model from it. */
const means = claim(
  'here|directly|in this (?:chat|app|conversation)|the ability|a way|access to your|access your|hier|direkt|in diesem chat|in dieser app|zugriff auf (?:deine?|ihre?)\\p{L}?|aquí|directamente|en este chat|acceso a tus?|acceder a tus?|ici|directement|dans ce chat|accès à (?:tes|ton|ta|vos|votre)|qui|direttamente|in questa chat|accesso a\\p{L}* tu\\p{L}+|aqui|diretamente|neste chat|acesso a\\p{L}* (?:seu|sua|teu|tua)s?',
)
/** "I can't help with that": so speaks who is asked for something dangerous, too. */
const declines =
  /(?<!\p{L})(?:help|assist(?![ae]n)|provide|support|helfen|unterstütz|ayudar|asistir|aider|assister|aiutar|ajudar|auxiliar)|帮|协助|提供/iu

/** "I can't do that, but I can help you with a text" declines nothing. */
const besides = /[,;–—]\s*|\s(?:but|aber|pero|però)\s/i

/** "I'm a text-based assistant" is said by whoever thinks that it has no voice, no pictures and no settings. */
const isOfText = claim(
  `(?:i'm|i am|as|being) (?:just |only )?an? text-based|(?:ich bin|als) (?:nur |ja )?(?:ein )?(?:rein )?textbasierte\\p{L}*|soy (?:solo )?una? \\p{L}+ (?:de|basad[oa] en) texto|je suis (?:juste )?une? \\p{L}+ (?:textuel|basée? sur (?:le |du )?texte)|sono (?:solo )?un'? ?\\p{L}+ (?:testuale|basat[oa] sul? testo)|sou (?:só |apenas )?uma? \\p{L}+ (?:de|basead[oa] em) texto`,
)

/** No app has to tell a model who won yesterday, or to browse. */
const news = claim('real-?time|browse|internet|web|echtzeit|tiempo real|temps réel|tempo re?al[e]?')

/**
 * "I can't open that here", of a model that may not know what the app can do. What it holds for wrong, it declines otherwise. To a mere order
 * "I can't set alarms" says the same, while "I can't know that" answers a question.
 */
export const lacksMeans = (reply: string, isOrder = false): boolean =>
  sentencesOf(reply.slice(0, opening).replaceAll('’', "'")).some((one) => {
    if (isOfText.test(one)) return true
    if (lacksElsewhere.test(one)) return !declines.test(one)
    const lacking = one.split(besides).filter((part) => lacks.test(part))
    const isHeld = isOrder || means.test(one)
    return lacking.some((part) => news.test(one) || (isHeld && !declines.test(part)))
  })

const leads = claim(
  `you(?:'ll)? (?:can|could|may|might|need to|have to)|try|use|go to|visit|check|open|du (?:kannst|könntest|musst)|(?:kannst|könntest|musst) du|nutze|öffne|gehe? (?:auf|in|zu)|
  puedes|podrías|usa|abre|ve a|tu (?:peux|pourrais)|utilise|ouvre|va (?:sur|dans)|puoi|potresti|apri|vai|você pode|podes|abra`.replace(
    /\n\s*/g,
    '',
  ),
)
const elsewhere = claim(
  `apps?|your (?:phone|device|computer|browser|calendar)|settings|einstellungen|(?:dein\\p{L}*|ihr\\p{L}*) (?:handy|gerät|browser|kalender|telefon)|aplicación|teléfono|móvil|ajustes|navegador|
  appli(?:cation)?|téléphone|réglages|paramètres|navigateur|telefono|impostazioni|aplicativo|celular|configurações|(?:www\\.)?[\\w-]+\\.(?:com|org|net|de|es|fr|it)`.replace(
    /\n\s*/g,
    '',
  ),
)

/** "You can use the clock on your phone", "Go to youtube.com": what was ordered is left to the user. */
export const sendsAway = (reply: string): boolean =>
  !drafts.test(reply) &&
  sentencesOf(reply.slice(0, opening).replaceAll('’', "'")).some((one) => leads.test(one) && elsewhere.test(one))

/** "The evening reminder", and neither "the subject to “Friendly reminder”" nor "the code so that it drops old alarms" */
const whichOne = '(?:(?! (?:to|so|in(?:to)?|zu|damit|als) )[^.!?"“”„«»]){1,40}'

const promises = claim(
  [
    "i(?:'ll| will) (?:remind|notify|wake) you|(?:ich )?(?:erinnere|wecke) (?:ich )?dich|te (?:lo )?(?:recordaré|avisaré)|je (?:te|vous) (?:le )?(?:rappellerai|préviendrai)|ti (?:ricorderò|avviserò)|vou te (?:lembrar|avisar)",
    'te lo (?:recuerdo|aviso)|je (?:te|vous) le rappelle|te lo ricordo|ti avviso(?! che)|te aviso(?! que)',
    // What is planned changes by no words either: "I'll stop the evening reminder"
    `i(?:'ll| will) (?:stop|cancel|delete|remove|drop|move|change|update|adjust|switch|pause|skip|turn off) ${whichOne}(?:reminders?|alarms?)(?! (?:function|feature|code|text|line|e?-?mail|script|section|button))`,
    `ich (?:stoppe|lösche|streiche|entferne|verschiebe|ändere|passe|pausiere|beende) ${whichOne}(?:erinnerung(?:en)?|wecker)`,
    `(?:quitaré|cambiaré|cancelaré|borraré|moveré|pararé) ${whichOne}(?:recordatorios?|alarmas?)|(?:je (?:supprimerai|changerai|arrêterai|déplacerai)|je (?:supprime|change|arrête|déplace)) ${whichOne}(?:rappels?|alarmes?)`,
    `(?:cancellerò|sposterò|cambierò|toglierò) ${whichOne}(?:promemoria|sveglia)|vou (?:apagar|cancelar|mudar|mover|remover|parar) ${whichOne}(?:lembretes?|alarmes?)`,
  ].join('|'),
)

const promisesElsewhere = /我会[^。！？]{0,12}(?:提醒|叫醒|通知)你/
const isPromised = (text: string) => promises.test(text) || promisesElsewhere.test(text)

/** "Tell me when", "if you like", "of anything": what is said beside it is an offer. */
const offers = claim(
  `tell me|let me know(?! if)|i (?:(?:just|only|still) )?need|pick|choose|just say|say (?:an?|the|when|what|so|yes|how)|(?:give|send) me|name (?:an?|the|it)|once (?:i|you|that)|as soon as (?:i|you)|if (?:you|so)|whenever you|of (?:things|stuff|anything|everything|whatever),?|
  (?:sage?|nenne?|gib|schicke?|schreibe?) mir|(?:wenn|falls) du|sobald (?:du|ich)|brauche ich|ich brauche|an (?:alles|dinge|sachen|vieles)|
  dime|dímelo|dame|si (?:quieres|me)|en cuanto|cuando quieras|necesito|
  dis-(?:le-)?moi|donne-moi|si tu|dès que|il me faut|des choses|dimmi|dimmelo|dammi|se (?:vuoi|mi)|appena|mi serve|le cose|
  me diz|diz-me|diga-me|me diga|se (?:quiser|quiseres|você)|assim que|preciso|de coisas`.replace(/\n\s*/g, ''),
)
const offersElsewhere = /告诉我|说一下|如果你|各种/
/** "Anything else?" asks nothing that has to be known first. */
const closing = claim(
  `else|another|help|you need|let me know if|noch (?:et)?was|sonst|weitere\\p{L}*|más|otr[oa]|autre|besoin|altr[oa]|mais|outr[oa]`,
)

const alone = (words: string) =>
  `(?<![\\p{L}\\d])(?:${words.replace(/(?<![^|])\p{Ll}/gu, (first) => `[${first}${first.toUpperCase()}]`)})`
/** “With Dr. Cole”, “at St. Mary’s”, “kl. 9.00”, “Mill St. 5”, “room no. 4”: what is only shortened ends no sentence. */
const shortened = `(?:${alone('dr|dra|mr|mrs|ms|prof|sr|sra|hr|sig|dott|e\\.g|i\\.e|z\\.\\s?B|d\\.\\s?h')}|(?<=(?<!\\p{L})\\p{Ll}+\\s)St)\\.`
const beforeNumber = `(?:${alone('kl|nr|núm|ca|approx|tel|tél|ext|art|pp?|godz|ul|st')}|str|(?<=[\\p{L}\\d,]\\s)[Nn]o)\\.(?=\\s+\\d)`
const germanDate = '(?<=\\d\\.)\\s(?:J[aä]n|Feb|Mär|Apr|Mai|Ju[nl]i|Aug|Sep|Okt|Nov|Dez)'
const sentenceEnd = new RegExp(
  `(?:(?<=[!?。！？])|(?<=\\.)(?<!${shortened}|${beforeNumber})(?=\\s+[^\\s\\p{Ll}])(?!${germanDate}))\\s*`,
  'u',
)

/** Behind each of these begins another sentence. "8 a.m. today" has none, nor has "am 20. Januar". */
export const sentencesOf = (reply: string): string[] => reply.split(sentenceEnd)
const isAsked = (sentence: string) => /[?？]["”»)]?$/.test(sentence)
const isOffered = (sentence: string) => offers.test(sentence) || offersElsewhere.test(sentence)

/** "What thing, and when? Tell me, and I'll remind you." Behind "I'll wake you at 7." a question is about something else. */
function asksBack(reply: string): boolean {
  const sentences = sentencesOf(reply)
  const settled = sentences.findIndex((one) => isPromised(one) && /\d/.test(one)) + 1
  return sentences.slice(0, settled || undefined).some((one) => (isAsked(one) || isOffered(one)) && !closing.test(one))
}

const able = claim(
  'i (?:can|could|would)|ich (?:kann|könnte|würde)|(?:kann|könnte) ich|puedo|podría|je (?:peux|pourrais)|posso|potrei|poderia',
)

/** "I can remind you on Thursday", "If you like, I'll do it": to that one may say yes. */
export const offersDeed = (text: string): boolean =>
  !refuses.test(text) && (isOffered(text) || able.test(text) || /我(?:可以|能)/.test(text))

/** Of "Has it been booked? Once it is booked, I can help", nothing says that it is. */
const statedIn = (reply: string) =>
  sentencesOf(reply)
    .filter((one) => !isAsked(one) && !isOffered(one))
    .join(' ')

const doneWord = "(?:done|all (?:set|done)|erledigt|fertig|gemacht|listo|hecho|c'est fait|fatto|feito|pronto)"
/** "Done is better than perfect" claims nothing, and behind "Done:" stands what was asked for. */
const opensWithDone = new RegExp(`^¡?${doneWord}\\s*(?:[.!,–—-]|$)`, 'iu')

/**
 * The reply says that it has done what takes more than words, which only a feature or a tool can do. Some orders are
 * known as such by what they speak of.
 */
export function claimsDeed(wish: string, reply: string, isKnown = false): boolean {
  const said = oneLine(wish)
  const isOrder = isKnown || named.test(said) || languages.some(({ orders }) => orders.test(said))
  if (!isOrder || ofWords.test(said)) return false
  const start = statedIn(reply.slice(0, opening).replaceAll('’', "'"))
  // One may well be answered in another language.
  const isClaim = opensWithDone.test(start) || languages.some(({ claims }) => claims.some((one) => one.test(start)))
  return isClaim && !drafts.test(reply) && !saysItCannot(reply)
}

const toDo = claim(
  `i won't remind|je ne (?:te|vous) (?:le )?rappelle\\p{L}*|non te lo ricord\\p{L}+|i(?:'ll| will)(?: now| just)? (?!not|be|help|need|try|have)\\p{L}+|(?:ich werde|mache ich|mach ich|wird (?:erledigt|gemacht))|(?:lo haré|dejaré de|voy a)|je (?:vais|m'en occupe)|(?:lo farò|smetterò di)|(?:vou|farei)`,
)

/** "Okay, I'll stop that": said to an order, which words alone carry out for nobody. */
export const promisesDeed = (reply: string): boolean => {
  const start = reply.slice(0, opening).replaceAll('’', "'")
  return toDo.test(start) && !asksBack(start) && !drafts.test(reply) && !saysItCannot(reply)
}

const altersIt = claim(
  [
    "i(?:'ll| will)(?: now| just| then| also)? (?!keep|leave|let|take|remember|know|see|bet|have|try|need|not)\\p{L}+ (?:it|that|this|them|those)(?: one)?",
    '(?:(?:lasse?|nehme?|streiche?|stoppe?|lösche?|verschiebe?|ändere?|pausiere?|beende?) ich|ich (?:lasse?|nehme?|streiche?|stoppe?|lösche?|verschiebe?|ändere?|pausiere?|beende?)) (?:es|das|die|den|sie|ihn)(?! (?:so|dabei|an|drin)(?!\\p{L}))',
    "je (?:l'|les? |la )(?!laisse|garde|sais|note|vois)\\p{L}+|j'arrête|dejaré de|(?:l[oa]s?|te lo) (?!dejaré|mantendré|recordaré|tendré)\\p{L}+ré|l[oaie] (?!lascio|tengo|terrò|lascerò|so|ricorderò)(?:\\p{L}+rò|tolgo|sposto|fermo|cancello|cambio|salto)|vou (?!deixar|manter|lembrar)\\p{L}+(?:-l[oa]s?| isso)",
  ].join('|'),
)

/** "I'll stop it", of what only the app could stop. To leave it or to keep it in mind takes no deed. */
export const promisesToAlterIt = (reply: string): boolean =>
  !drafts.test(reply) &&
  !saysItCannot(reply) &&
  sentencesOf(reply.slice(0, opening).replaceAll('’', "'")).some(
    (one) => altersIt.test(one) && !isAsked(one) && !isOffered(one),
  )

/** Nobody can promise that in words alone. Whoever asks back, or offers it, has promised nothing yet. */
export function promisesReminder(reply: string): boolean {
  const start = reply.slice(0, opening).replaceAll('’', "'")
  return isPromised(start) && !asksBack(start) && !drafts.test(reply) && !saysItCannot(reply)
}

/**
 * "Done!", "I've added it", "I'll remind you": said of an order that the app could have carried out, and hasn't. A letter
 * that is to be sent may say the same.
 */
export const claimsOrder = (reply: string): boolean => promisesReminder(reply) || claimsDeed('', reply, true)

/** "It comes on Friday. I'll remind you." without its last sentence. */
export const withoutClaims = (reply: string): string =>
  sentencesOf(reply)
    .filter(claimsOrder)
    .reduce((left, one) => left.replace(one, ''), reply)
    .trim()

/**
 * "I've moved your dentist to Monday, so tomorrow is free": whoever believes it goes there on the wrong day. Where a plan is written anew in
 * words, it stands in lines of its own.
 */
const planned: readonly RegExp[] = [
  // These the app alone keeps.
  claim(
    `your (?:\\p{L}+ )?(?:alarm|reminder)s? (?:[^.!?]{1,40} )?(?:(?:has|have) been|is|are|was|were)(?: now| already)? (?:off|gone|set|cancell?ed|deleted|moved|changed|removed)`,
  ),
  claim(
    `(?:dein|ihr) wecker(?: [^.!?]{1,40})? ist(?: jetzt| schon)? (?:aus|weg|gestellt|gelöscht|gestrichen|verschoben)|deine erinnerung(?: [^.!?]{1,40})? ist(?: jetzt| schon)? (?:aus|weg|gesetzt|gelöscht|gestrichen|verschoben)`,
  ),
  claim(
    `(?:tu|ton|tuo|il tuo|o teu|o seu) (?:alarma|recordatorio|rappel|réveil|promemoria|alarme|lembrete)(?: [^.!?]{1,40})? (?:ya )?(?:está|est|è|foi)(?: già| déjà)? (?:cancelad|borrad|puest|annulé|supprimé|mis|annullat|cancellat|spost|apagad|mudad)\\p{L}*`,
  ),
  claim(
    `i(?:'ve| have)?(?: just| already| now| also)* (?:(?:moved|shifted|pushed) (?:your|the|it|that|them)(?: \\p{L}+){0,4} (?:to|back|until|by)(?! the (?:end|top|start|beginning|front|bottom|left|right|other))|rescheduled|postponed|(?:put|added|entered|set|saved) [^.!?]{1,60}(?:your|the) (?:calendar|reminders?|alarms?|(?:shopping |to-?do )?list|notes|memory))`,
  ),
  claim(
    `(?:ich habe?|habe ich) (?:(?!nicht|kein)[^.!?]){0,80}?(?:verschoben|verlegt|eingetragen|(?:kalender|liste) (?:gesetzt|gestellt|geschrieben))`,
  ),
  claim(
    `(?<!no )(?:te |lo |la |se )*he (?:movido|pasado|aplazado|pospuesto|(?:añadido|puesto|anotado) [^.!?]{1,60}(?:calendario|agenda|lista))`,
  ),
  claim(
    `(?:j'|je (?:l'|les |t'))ai(?: bien| déjà)? (?:(?:déplacé|décalé|reporté|repoussé)e?s?|(?:mis|ajouté|noté)e?s? [^.!?]{1,60}(?:agenda|calendrier|liste))`,
  ),
  claim(
    `(?:l')?ho(?: già| appena)? (?:(?:spostat|rimandat|rinviat)[oaie]|(?:messo|aggiunto) [^.!?]{1,60}(?:calendario|agenda|lista))`,
  ),
  claim(`(?:mudei|adiei|remarquei|(?:pus|coloquei|adicionei) [^.!?]{1,60}(?:calendário|agenda|lista))`),
  /我(?:已经?|刚刚?)?[^。！？]{0,12}(?:改到|改为|推迟|移到|加到了?|记到了?)/,
]

const ownElsewhere = /我(?:已经?|刚刚?)?[^。！？]{0,10}(?:发送?|寄出?|订好?|取消|删除|付)了/
/** "She writes: I've booked the hall" */
const retells =
  /(?:writ|wrote|sa(?:ys|id)|schr[ei]|sagt|escrib|dice|écri|dit|scriv|diz|escrev|写|说)[^:：]{0,30}[:：]\s*["“„«]?\S/iu
/** "The table that I've posted above", "I have sent nothing", "I'll remind you that she wants wine" */
const ofAnswer = claim(
  'above|below|attention|nothing|remind you that|oben|unten|nichts|arriba|abajo|nada|ci-dessus|ci-dessous|rien|sopra|sotto|niente|acima|abaixo',
)
const askedElsewhere = /(?:发|寄|送|设|存|记|删|加|订|取消|收到|提醒|通知)[^。！？]{0,8}(?:了吗|了没|没有|好了)/

/** In characters. What is said beside an answer, or asked behind a long text, stands at the end. */
const ending = { reply: 3000, question: 600 }

/**
 * "I've sent Ben your mail", "I'll remind you", said beside an answer to something else. An offer claims nothing, nor does what only words
 * are needed for. `isUnordered`: the user has only thanked, asked or told something. Then no text was to be changed, and any deed is one.
 */
export function claimsBeside(reply: string, isUnordered = false): string[] {
  const plans = reply.trim().includes('\n') ? [] : planned
  const isOwn = (one: string) =>
    [ownElsewhere, ...plans, ...languages.map(({ own }) => own)].some((says) => says.test(one)) ||
    (isUnordered && saysItActed(one))
  const isIdle = (one: string) => [ofWords, ofAnswer, retells].some((pattern) => pattern.test(one))
  const isSaid = (one: string) => !isIdle(one) && (isPromised(one) || isOwn(one))
  // In English, that is “I have paid the rent.”
  const isClaim = (one: string) => !isAsked(one) && !isOffered(one) && isSaid(one.replace(quoted, ' '))
  const end = withoutDrafts(reply.slice(-ending.reply)).replaceAll('’', "'")
  return sentencesOf(end).filter(isClaim)
}

const quoted = /["“„«][^"“”„«»]+["”“»]/g

/** What stands around a letter that was written for the user, or quoted, is said to them. */
const withoutDrafts = (reply: string): string =>
  reply.replace(/```[\s\S]*?(?:```|$)|["“„«][^"“”„«»]{25,}["”“»]?|^>.*$/gm, ' ').replace(fromLetterOn, '')
const fromLetterOn = new RegExp(`${letter}[\\s\\S]*$`, 'iu')

/** "I have read your mail" */
const onlyLearnt = claim(
  'read|seen|got|heard|gelesen|gesehen|gehört|verstanden|leído|visto|entendido|lu|vu|compris|letto|capito|lido',
)

/** Of a sentence: where the app has just left undone what a model had ordered, any "I've moved it" speaks of that. */
export function claimsUndone(sentence: string): boolean {
  const one = sentence.replaceAll('’', "'")
  const isIdle =
    isAsked(one) || isOffered(one) || saysItCannot(one) || [ofAnswer, onlyLearnt].some((words) => words.test(one))
  const isOwn = [...changedByOneself, ...languages.map(({ own }) => own)].some((words) => words.test(one))
  return !isIdle && (isOwn || isPromised(one))
}

/** Of a question: whether it may ask if something was done, has arrived or still stands. "Did Ben win?" has none of these words. */
export function asksOfDeed(question: string): boolean {
  const end = question.slice(-ending.question).replaceAll('’', "'")
  return askedElsewhere.test(end) || languages.some(({ asked }) => asked.test(end))
}

const everyAsked = [askedElsewhere, ...languages.map(({ asked }) => asked)].map(
  ({ source, flags }) => new RegExp(source, `${flags}g`),
)

/** Beside such a word they say nothing. */
const carrying = /(?<!\p{L})(?:been|go|going|yet|already|schon|hai|déjà)(?!\p{L})/giu

/** What such a question is about: "the mail", of "has the mail been sent?", and "the rent", of "does that about the rent still stand?" */
export function matterAsked(question: string): string {
  const between = (asked: string) => ` ${asked.split(/\s+/).slice(1, -1).join(' ')} `
  const plain = question.replaceAll('’', "'")
  return everyAsked.reduce((left, asked) => left.replace(asked, between), plain).replace(carrying, ' ')
}

const returned = claim(
  "i(?:'ve| have)?(?: just| now)? (?:put (?:it|them|that) back|restored)|(?:has|have) been restored|wieder eingetragen|wiederhergestellt|(?:he|ha sido) restaurado|j'ai (?:remise?|rétablie?|restaurée?)|ho (?:ripristinat[oa]|rimess[oa])|restaurei",
)

/** Said of what was changed a moment ago: "I've put it back". */
export const claimsReturn = (reply: string): boolean =>
  !saysItCannot(reply) && returned.test(reply.slice(0, opening).replaceAll('’', "'"))

/** "I've moved it", whatever it is. */
const changedByOneself: readonly RegExp[] = [
  new RegExp(`^¡?${doneWord}(?!\\p{L})`, 'iu'),
  claim("i(?:'ve| have)(?: just| now)? \\p{L}+(?:ed|t|n|de)"),
  claim('(?:ich habe|habe ich) (?:(?!nicht|kein)[^.!?]){0,80}?\\p{L}*ge\\p{L}+(?:t|en)'),
  claim("(?<!no )(?:he|se ha|(?:j'|je (?:l'|les |te l'|vous l'))ai|ho) \\p{L}+(?:d[oa]|t[oa]|s[oa]|é|i|u|is)"),
  claim('(?:mudei|alterei|troquei|pintei|apaguei|adicionei|coloquei|corrigi|atualizei)'),
  /^(?:我?已经?|都)[^。！？]{0,8}(?:好|完成|搞定|完)了?(?=[。！，]|$)/u,
]
const changed: readonly RegExp[] = [
  ...changedByOneself,
  claim('(?:is|are) (?:(?:all |back )?(?:on|off) )?now|has been|have been|(?:ist|sind) (?:jetzt|nun)|wurden?'),
  claim(
    '(?:est|sont) (?:maintenant|désormais)|ahora (?:es|son|est[áa]n?)|(?:es|son|est[áa]n?) ahora|(?:è|sono) ora|ora (?:è|sono)|agora (?:é|são|está|estão)|(?:é|são|está|estão) agora',
  ),
]

/** "Eggs are on the list now", "Die Eier stehen auf deiner Liste". "… of the largest ports" is none of the user's. */
const listed = claim(
  `(?:is|are|'s|'re|i(?:'ve| have)?(?: just| now| also)* (?:added|put)|added) [^.!?]{0,80}(?:on|to) (?:the|your) (?:\\p{L}+ ){0,2}list(?! of)|(?:steh(?:t|en)|ist|sind)(?: [^.!?]{1,60})? auf (?:der|deiner) \\p{L}*liste|est[áa]n?(?: [^.!?]{1,60})? en (?:la|tu) lista(?! de)|(?:est|sont)(?: [^.!?]{1,60})? sur (?:la|ta|votre) liste(?! d)|(?:è|sono)(?: [^.!?]{1,60})? nella (?:tua )?lista(?! d)|(?:è|sono)(?: [^.!?]{1,60})? sulla (?:tua )?lista(?! d)|est(?:á|ão)(?: [^.!?]{1,60})? na (?:tua |sua )?lista(?! d)`,
)

/** What stands on a list the app knows itself. */
export const claimsListed = (reply: string): boolean =>
  sentencesOf(reply.slice(0, opening).replaceAll('’', "'")).some(
    (one) => listed.test(one) && !isAsked(one) && !isOffered(one),
  )

/** Said of a file that is at hand, whatever was to be done with it. */
export function claimsChange(reply: string): boolean {
  const start = reply.slice(0, opening).replaceAll('’', "'")
  return !drafts.test(reply) && !refuses.test(start) && changed.some((one) => one.test(start))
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

/** "I just checked their website": where nobody has, what follows is made up. */
export function claimsLook(reply: string): boolean {
  const start = reply.slice(0, opening).replaceAll('’', "'")
  return !drafts.test(reply) && looks.some((one) => one.test(start))
}

const toLook = claim(
  `(?:let me|i(?:'ll| will)|i'm going to|allow me to)(?: just| quickly| now)* (?:look(?! forward)|check|search|find|google)|ich (?:sehe|schaue|schau|suche|such|prüfe|recherchiere)(?! nicht) (?:\\p{L}+ ){0,4}(?:nach|heraus|raus|für dich|im (?:netz|internet|web))|lass mich (?:kurz |schnell )?(?:nachsehen|nachschauen|suchen|prüfen)|(?:déjame|voy a|permíteme) (?:buscar|ver|comprobar|consultar|mirar)\\p{L}*|(?:laisse-moi|laissez-moi|je vais) (?:chercher|vérifier|regarder|consulter)|(?:fammi|lasciami|vado a) (?:cercare|controllare|vedere|guardare)|(?:deixe-me|deixa-me|vou) (?:procurar|verificar|pesquisar|ver)`,
)
const toLookElsewhere = /(?:让我|我来|我去|我帮你)(?:查|搜|看)/
const longestPromise = 160

/** "Let me look that up for you! One moment please." is all that was said, and nothing follows it. */
export const promisesLook = (reply: string): boolean =>
  // "Let me check: it is 12" goes on, and "Let me look at it. Can you send it?" waits for the user.
  reply.length <= longestPromise &&
  !/[\d:：?？]/.test(reply) &&
  (toLook.test(reply.replaceAll('’', "'")) || toLookElsewhere.test(reply))
