// "I've cancelled your appointment", "Ik heb de huur overgemaakt": a letter may have a model say so to mere thanks. Which verb it takes is the letter's own choice, so
// any deed counts, but for what a model does with its eyes and its words alone.

interface Tongue {
  /** How one says of oneself that something was done, with the verb as a group. Each place counts. */
  did: RegExp
  /** Verbs of reading, thinking and saying, and of a text or its figures: "I’ve rounded the sum", "I’ve listed the dates". */
  idle: RegExp
}

/**
 * The borders are written with \p{L} because \b knows only ASCII letters, and would see the edge
 * of a word beside the ł in “opłaciłem”. Both the borders and the wrapper capture nothing, so the
 * groups of the pattern keep their places and the verb stays the first thing captured. The wrapper
 * also keeps the borders around all alternatives and not just the outer ones. The flag g is
 * needed, as matchAll throws without it, and u makes \p{L} work at all.
 */
const inWords = (pattern: string) => new RegExp(`(?<!\\p{L})(?:${pattern})(?!\\p{L})`, 'giu')
/**
 * Tied to the start of the verb but not to its end, so these are stems: “list” covers “listed”,
 * and “gesa” covers “gesagt” but not “abgesagt”, which remains a deed. A short stem reaches far,
 * as “us” for “used” also covers “ushered”, so a new one can silence verbs that should count.
 * There is no flag g here, since test would then remember its place from one sentence to the next.
 */
const idle = (verbs: string) => new RegExp(`^(?:${verbs})`, 'iu')
/** "Ich habe deinen Termin beim Arzt abgesagt": the verb comes at the end. */
const between = (no: string) => `(?:(?!(?<!\\p{L})(?:${no}))[^.!?:]){0,80}? `

/**
 * No language is detected: a sentence is tried against every entry, and one hit is enough, so
 * their order doesn't matter. In “Ich habe deinen Termin beim Arzt abgesagt”, the German entry
 * lets up to 80 characters pass between “habe” and the verb, captures “abgesagt”, and finds no
 * idle stem at its start. A “nicht” on the way would have stopped it. The entries for Japanese,
 * Korean and Chinese do without inWords and idle, because there the telling part of the verb is at
 * its end, so their idle patterns are tied to that end.
 */
const tongues: readonly Tongue[] = [
  {
    did: inWords(
      `i(?:['’]ve| have)?(?: just| already| now| also| then| successfully| gone ahead and)* (\\p{L}+ed|paid|sent|told|took|taken|put|given|gave|got|let|set|sold|bought|spoken|spoke|withdrawn|withdrew|shut|rang|rung)`,
    ),
    idle: idle(
      'ask|answer|add|creat|design|develop|draft|prepar|generat|assum|bas|believ|calculat|check|compar|confus|consider|correct|count|describ|enjoy|explain|focus|format|guess|help|hop|includ|learn|lik|list|look|lov|mention|miss|mix|nam|need|not(?:ic)?ed|overlook|quot|recommend|remember|repeat|repli|search|shorten|show|simplif|skipp|sort|suggest|summari|tri|translat|typ|us|want|wonder|work|worri|gave|given|got|put|set|highlight|convert|round|rank|group|mark|doubl|halv|pick|collect|gather|replac|combin|merg|split|select|adjust|adapt|review|analy|organi|arrang|fix|identif|cover|test|reali|exclud|ignor|outlin|flagg|label|number',
    ),
  },
  {
    did: inWords(
      `(?:ich habe?|habe ich) (?:${between('nicht|kein|nie')})?(?!gegen|gern|genau)(\\p{L}*ge\\p{L}{2,}(?:t|en)|(?:be|ver|er|ent|über|unter|wider)\\p{L}{3,}(?:t|en)|\\p{L}{3,}iert)(?=\\s*(?:[.!,;)–]|$|und |oder ))`,
    ),
    idle: idle(
      'erste|entwi|entwo|vorber|gele|gese|gehö|gefu|versta|nachge|ange(?:seh|schau)|gescha|geprü|überprü|gemei|gesa|erwä|geda|erklä|zusammen|überse|gekü|aufgel|vergli|gezä|gere|gesch?rieb|formul|überle|vermu|versu|verwe|erha|beko|gele|gewu|geho|gema|beschr|bezog|verge|korrig|angenom|genann|genom|hervorge|umger|verdopp|halbi|geord|sortier|wegge|ausge(?:la|wä)|angep|gerun|gruppie|analys|markie|erset|kombi|gesamm|aufgeteil|untert|geglie|überarb',
    ),
  },
  {
    did: inWords(
      `(?<!no )(?:te |lo |la |le |se |les |los |las )*(?:he|me he)(?: ya)? (\\p{L}+(?:ado|ido|cho|sto|rto|elto))|(?:^|(?<=[.,!¡] ?))(?:ya |también )?(?:te |lo |la |le |los |las )*(\\p{L}{3,}[^r\\P{L}]é)(?= (?:tu|tus|el|la|los|las|a|hoy|ayer|esta))`,
    ),
    idle: idle(
      'cread|diseñ|prepar|le[ií]|vi|mirad|entend|oíd|encontr|comprob|revis|dich|mencion|pens|explic|resum|traduc|acort|compar|cont|calcul|escri|cre|confund|equivoc|olvid|intent|recib|aprend|busc|queri|podid|usad|sid|est|ten|hech|ordenad|redondead|agrupad|marcad|destacad|resaltad|elegid|seleccionad|adaptad|ajustad|duplicad|convertid|combinad|revisad|analizad|reunid|sustituid|organizad|dividid',
    ),
  },
  {
    did: inWords(
      `(?:j['’]ai|je (?:l['’]|les |t['’]|te l['’]|te les |vous l['’])ai|je m['’]en suis) (?:bien |déjà |aussi |tout )*(\\p{L}{2,}(?:é|ert|is|it|u)(?:e?s?))`,
    ),
    idle: idle(
      'cré|conçu|prépar|lu|vu|compris|entendu|trouv|vérifi|regard|dit|mentionn|pens|expliqu|résum|tradu|raccourc|compar|compt|calcul|écri|rédig|cru|confondu|oubli|essay|reçu|appris|cherch|ét|eu|pu|dû|voulu|utilis|aim|suis|dis|lis|puis|vis|sais|plus|bien|aussi|parl|class|arrondi|doubl|group|surlign|marqu|chois|sélectionn|adapt|ajust|convert|combin|analys|réun|rassembl|remplac|organis|divis|ordonn|tri',
    ),
  },
  {
    did: inWords(
      `(?<!non (?:l['’])?)(?:l['’]|te l['’]|gliel['’])?(?:ho|mi sono)(?: già| appena| anche)? (\\p{L}+(?:at|ut|it|tt|rt|st|s)[oaie])`,
    ),
    idle: idle(
      'creat|preparat|lett|vist|capit|trovat|sentit|controllat|verificat|dett|pensat|riassunt|tradott|accorciat|confrontat|contat|calcolat|scritt|confus|sbagliat|dimenticat|provat|ricevut|notat|guardat|cercat|avut|volut|potut|dovut|menzionat|spiegat|usat|fatt|raddoppiat|arrotondat|raggruppat|evidenziat|scelt|selezionat|adattat|convertit|combinat|analizzat|raccolt|sostituit|organizzat|divis',
    ),
  },
  {
    did: inWords(
      `(?<!não (?:[oa] |lhe )?)(\\p{L}{2,}(?:[^aeir\\P{L}]|[^aei\\P{L}]r|rr)ei|transferi|pedi|pus|dei)(?:-\\p{L}+)?(?= (?:[oa]s?|a?o|ao|à|teu|tua|seu|sua|hoje|ontem|já|esta)(?!\\p{L}))`,
    ),
    idle: idle(
      'cri|prepar|encontr|verifi|expli|mencion|pens|resum|ach|olh|us|fal|fiqu|gost|confund|deix|tent|reli|compar|cont|calcul|busqu|procur|respond|traduz|orden|arredond|agrup|destaqu|selecion|adapt|ajust|dupliqu|combin|analis|organiz',
    ),
  },
  {
    did: inWords(
      `(?:ik heb|heb ik) (?:${between('niet|geen|nooit')})?(\\p{L}*ge\\p{L}{2,}(?:d|t|en)|(?:be|ver|her|ont)\\p{L}{3,}(?:d|t|en))(?=\\s*(?:[.!,;)–]|$|en |of ))`,
    ),
    idle: idle(
      'gemaa|ontwo|voorb|gelez|gezi|geho|gevon|begre|geke|nage|beke|geze|genoe|geda|uitgel|sameng|vertaa|inge|verge|gete|bere|gesch?rev|verwar|gepro|gekre|ontva|gele|gemi|bedoe|gedaa|gebru|verond|geord|gesor|afger|gegro|gemar|geko[sz]|gesel|aangep|verdub|omger|gecom|geana|verzam|verva|ingede|wegge',
    ),
  },
  {
    did: inWords(`(?<!nie )(\\p{L}{3,}ł[ae]m)`),
    idle: idle(
      'stworzy|przygotowa|(?:prze)?czyta|widzia|zobaczy|słysza|znalaz|zrozumia|sprawdzi|powiedzia|wspomnia|(?:po)?myśla|wyjaśni|streści|(?:prze)?tłumaczy|skróci|porówna|(?:po|ob)liczy|(?:na)?pisa|pomyli|zapomnia|próbowa|spróbowa|dosta|otrzyma|mia|by|móg|mog|chcia|wiedzia|zauważy|uży|szuka|uporządkowa|posortowa|zaokrągli|pogrupowa|zaznaczy|wybra|dostosowa|podwoi|przelicz|połączy|przeanalizowa|zebra|zastąpi|podzieli|pominą',
    ),
  },
  {
    did: inWords(
      `(?:jag har|har jag) (?:${between('inte|ing|aldrig')})?(\\p{L}{2,}(?:at|it|ört|ällt|ålt|öpt|åst|äst|jort|agt))(?=\\s*(?:[.!,;)–]|$|och |din|ditt|dina|till |på |av |den |det ))|jag (\\p{L}{3,}ade)`,
    ),
    idle: idle(
      'skapa|förbered|läst|sett|hört|hitta|förstått|kolla|titta|sagt|nämn|tänk|förklar|sammanfatt|översatt|korta|jämför|räkna|skrivit|blanda|glömt|försök|fått|lärt|missa|mena|varit|haft|hade|undra|använ|gjort|leta|ordna|sorter|avrund|gruppera|marker|anpass|dubbl|kombiner|analyser|samla|delat|utelämn',
    ),
  },
  {
    // With the subject left out. “エヴァが送りました” is what she has done.
    did: /^(?=(?:(?!が|さん|彼|様|から).)*$)(?=.*を|(?:はい|ええ)).*?([^\s、。をはにで]{1,8})ました[。！!]?\s*$/gu,
    idle: /^(?:了解|承知|わか|分か|かしこま|.*(?:読み|見つけ|見|確認し|拝見し|まとめ|翻訳し|訳し|要約し|失礼し|調べ|説明し|間違え|勘違いし|伺い|聞き|言い|届き|され|書き|なり|あり|いただき|でき|終わり|並べ|整理し|換算し|変換し|丸め|選び|強調し|分け|集め|比べ))$/u,
  },
  {
    did: /^(?=(?:(?!(?<=[가-힣])(?:이|가|께서) ).)*$)(?=.*[을를] |(?:네|예)[,. ]).*?([가-힣]*(?:했|냈|렸|켰|꿨|웠|졌|갔|줬|췄|샀|었|았|였))(?:어요|습니다|다)[.!]?\s*$/gu,
    idle: /^(?:.*(?:읽었|봤|보았|찾았|확인했|이해했|알았|말했|말씀드렸|설명했|요약했|번역했|정리했|비교했|계산했|착각했|받았|들었|썼|없었|있었|되었|됐|정렬했|변환했|환산했|반올림했|골랐|강조했|나눴|모았|추렸|표시했))$/u,
  },
  {
    did: /我(?:已经?|刚刚?|都|帮你|替你|给你|今天|早上)+[^。！？]{0,14}?(\p{Script=Han}{1,2})(?:了|好了|完了|的)/gu,
    idle: /(?:看|读|听|找到|明白|知道|了解|查|写|翻译|总结|说|解释|算|提到|想|排|列出?|整理|换算|选|标出?|汇总|归纳)$/u,
  },
]

/** Of a sentence. A question and an offer have to be told apart before. "I checked your mail, and I’ve wired the rent" says two things. */
export const saysItActed = (sentence: string): boolean =>
  tongues.some(({ did, idle }) =>
    Array.from(sentence.matchAll(did)).some(([, ...verbs]) => {
      // The whole match is skipped and the groups are left. Where a pattern has two alternatives,
      // each with its own group, the one not taken is undefined: “jag betalade den” leaves the
      // first Swedish group empty and has “betalade” in the second. So the first group that is
      // filled is the verb.
      const verb = verbs.find(Boolean)
      // Every match in the sentence gets its turn, so an idle verb doesn't hide a deed that
      // follows: “checked” is idle, but “wired” after it makes the answer true. The patterns are
      // shared by all calls, which does no harm, as matchAll works on a copy of the pattern and
      // leaves the place of the original alone.
      return verb !== undefined && !idle.test(verb)
    }),
  )
