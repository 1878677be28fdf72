import { folded } from '#rules/asks/order-words'
import { inPlainDigits, oneLine, safely } from '#rules/text'
import { once } from '#rules/worked-out-once'

/**
 * What those who make sites mean by the words of their addresses, calls and fields, and by the labels of their controls. One
 * such word proves nothing: "first" is the first page here and somebody's name there.
 */

export const plain = (text: string): string => inPlainDigits(folded(oneLine(text)))

/** What a word is compared with. */
export type Meaning = Pick<RegExp, 'test'>

/** Of a word. A page would take eight times as long to get ready for all that Unicode calls a letter. */
const anyLetters = '[^\\0-@[-`{-\\x7f\\u2000-\\u206f]*'
/** With a star behind it, a word stands for all that begin with it. Few of so many lists are ever asked for. */
function words(list: string): Meaning {
  const pattern = once(() => new RegExp(`^(?:${list.trim().replaceAll('*', anyLetters).split(/\s+/).join('|')})$`, 'u'))
  return { test: (word) => pattern().test(word) }
}

/** Words of addresses and of what is called there. */
export const says = {
  /** Nobody buys at such an address, whatever the button is called. */
  searches: words(`search(?!es$)* autocomplete typeahead such(?:e|en|ergebnis*) auskunft buscar buscador busqueda
    recherche(?:r)? ricerca cerca zoek(?:en)? szukaj wyszuk* calc simul* translate berechn* *rechner calcul* estim* calcol*`),
  /** Nobody reads one: it is there to be taken. */
  seats: words(
    'seats? sitz(?:platze?)? asientos? butacas? sieges? fauteuils? poltron[ae] assentos? stoel(?:en)? 座位?席? 좌석',
  ),
  consent: words('consents? cookies? gdpr rgpd dsgvo cmp privacy consentement consentimiento consenso datenschutz'),
  signIn:
    words(`login signin sessions? sso auth oauth otp mfa 2fa totp anmeldung anmelden einloggen connexion acceso accesso
    entrar accedi inloggen`),
  cart: words(
    '(?:guest)?carts? basket bag trolley warenkorb korb panier carrito cesta carrello carrinho winkelwagen koszyk kos[iz]k sepet korg kurv handlekurv ostoskori kosar',
  ),
  till: words('checkouts? kass[ea] caisse caja cassa'),
  /** In a heading: what is shown below it can be had there. */
  books: words(
    'book booking* reserv* regist* enrol* signup buch(?:en|ung*) anmeld* inscri* prenot* iscri* rezerv* varau* bestill*',
  ),
  /** What runs for months or years. */
  contracts:
    words(`contrat* contract* vertrag* versicherung* abschluss sottoscri* souscri* poli[zc]z?a seguros? assurance insurance kredit* darlehen
    credit* prets? loans? mitglied* member* abos? abon* subscri* suscri* plans? trials?`),
  /** What some sites take in place of money. A few points are votes, and a few miles a way. */
  points:
    /\d[\d.,]* ?(?:[a-z]+ )?(?:credits?|creditos?|crediti|tokens?|coins?)(?![a-z])|\d+[.,' ]?\d{3} ?(?:[a-z]+ )?(?:points|punkte|puntos|punti|pontos|miles|meilen|millas|miglia|milhas)(?![a-z])/,
  /** By which a price comes again and again, and for how many a contract goes on. */
  spans:
    /(?<![a-z])(?:weeks?|weekly|months?|monthly|quarterly|years?|yearly|annual(?:ly)?|woche(?:n|ntlich)?|wochentlich|monat\w*|quartal\w*|jahr\w*|semanas?|semanal\w*|mes(?:es)?|mensual\w*|anos?|anual\w*|semaines?|mois|mensuel\w*|(?:par|\/) ?an|ans|annees?|annuel\w*|settiman\w*|mes[ei]|mensil\w*|ann[oi]|mensa(?:l|is)|week|maand\w*|jaar\w*|miesi\w*|rok\w*|mtl|jhrl|p\. ?a|(?:per |\/ ?)(?:mo|yr|wk)|(?:every|alle|(?:a )?cada|tous les|ogni|elke|co) \d+ (?:days|tage|dias|jours|giorni|dagen|dni))(?![a-z])|[周週月年]|每 ?\d+ ?[天日]/,
  /** The first month of a contract may be a present: no table that is free next week. */
  trials:
    /(?<![a-z])(?:free trials?(?! (?:lesson|class|session|visit|ride|drive))|trial (?:week|month|period|subscription|membership)|probe(?:abo|monat|mitglied)[a-z]*|prueba gratuita|essai gratuit|prova gratuita|teste gratis)(?![a-z])|(?<![a-z])(?:free|gratis|gratuit\w*|kostenlos\w*|kostenfrei\w*)(?: (?:for|the|first|one|fur|den|ersten?|por|durante|pendant|per|un|\d+))* (?:days|weeks?|months?|years?|tage|wochen?|(?:probe)?monate?|jahr|dias|semanas?|mes(?:es|i|e)?|jours|semaines?|mois|giorni|settiman[ae])(?![a-z]| (?:returns?|ruckgabe|retours?))|(?<![a-z])(?:(?:first|1\.|erste[nr]?|primer|premier|primo|primeiro) (?:week|month|year|woche|monat|jahr|mes|mois|mese)|(?<!\d|\b(?:in|en|em) |\b(?:sous|within|returns|retours) )\d+ (?:days|weeks|months|tage|wochen|monate|dias|semanas|meses|jours|semaines|mois|giorni|settimane|mesi))(?: [a-z]{1,6}){0,2} (?:free|presents?|gift|gratis|gratuit[aeos]*|kostenlos|geschenk\w*|regalo|offerte?s?|cadeau|omaggio)(?![a-z]| (?:returns?|delivery|shipping))|免费(?:试用|体验| ?\d+ ?个?[天日周月年])|[天日周月年]免费(?![退换配送])/,
  /** A mere link is enough for it, if it says for what. */
  atOnce:
    words(`delet* rm remov* destroy eras* unsubscrib* opt-?out cancel* confirm* approv* vot(?:e|a|ar|er) activate deactivate
    (?:super|dis|un)?like teilnehm(?!er)* particip(?!ants)* aderi* apunt* freischalt* gefaellt gefallt aimer jaime megusta mipiace firm(?:a|ar) signer unterschreib* (?:un)?follow accept* decline reject revoke renew* redeem claim resend buy buynow oneclick placebid placeorder pay subscribe terminate close rsvp
    kaufen bestellen bezahlen storn* kuendig* kundig* loesch* losch* entfern* abbestell* austrag* absag* zusag* bestaetig* bestatig* abstimm*
    verlaenger* verlanger* annehm* ablehn* einloes* aktivier* deaktivier*
    annul* resili* supprim* desabonn* desinscri* valider validation renouvel* refuser payer acheter commander
    anul* borrar elimin* baja renov* aceptar aceitar canjear rechazar comprar pagar
    disdi* rimuov* disiscri* conferma* rinnov* accetta rifiuta ordina acquista paga
    opzeg* verwijder* afmeld* afrond* bevestig* usun* potwierdz*`),
  /** In the address of an invitation. */
  joins:
    words(`join* invit* einlad* beitritt* beitreten mitmach* rejoin* adher* unirse unirte unete participa* partecipa* unisciti invito convit* convid*
    uitnodig* meedoen deelnem* zapros* dolacz* inbjud* kutsu* meghiv* pozvan* davet* katil* приглаш* вступ* 加入 邀请 邀請 参加 招待 초대 가입`),
  /** Once more, as “order-again”. */
  again: words('again reorder* rebuy* repeat* nochmal* erneut* nachbestell* encore nuevamente ancora novamente'),
  /** Where somebody comes who has paid, or hasn't. */
  ends: words(`thank* success* complet* confirm* received return* results? status done finish* callback cancel* fail* errors? accepted approved declined paid
    dank* erfolg* abschluss abgeschlossen bestaetig* bestatig* zurueck abbruch merci succes retour annul* gracias exito vuelta cancelad* grazie esito
    conferma* successo ritorno obrigad* sucesso retorno validation
    ok bedankt tak tack takk kiitos dziekuj* dekuj* koszon* tesekkur* kvitt* receipt recu ricevuta recibo quittung`),
  /** On a button. "Cancel" closes a window as well. */
  orders: words(
    'share teilen sell verkaufen vender vendre vendi sprzedaj call reorder rent hire bid bet checkin checkout clock swap unlock lock adopt donate boost claim redeem resend renew vote rsvp subscribe terminate deactivate like follow',
  ),
} as const

/** What the fields of a body are called, without blanks and marks. */
export const named = {
  search: words('q query search term keywords? suche fraza busqueda recherche ricerca'),
  /** Nobody but who signs in sends one. */
  secret: words('*passwor[dt]* passwd pwd granttype motdepasse clave contrasena senha haslo heslo wachtwoord losenord'),
  /** Where somebody goes once they are signed in. */
  leadsOn: words('next continue goto dest* target forward back* return* redir* url uri camefrom ziel retour volver'),
  /** How a thing is shown, and where somebody has come from: nothing is done to it by that. */
  views:
    words(`l p pg paged? start offset limit rows? count perpage pagesize skip cursor sort* order(?:by)? dir direction filters? facet*
    view show *tab section layout display style theme print inline popup modal format fmt ext width height w zoom z lat lo?ng? depth level full highlight anchor goto
    lang language locale lc country currency utm* referr?er src source campaign medium channel cid gclid fbclid position pos rank
    q query search* keywords? pjax ajax json callback ts cache embed versio* autoplay quality
    seite ansicht reiter bereich fenster treffer ziel sprache herkunft debut vue onglet volet rang tri aller langue
    vista pestana pagina orden desde ir idioma canal scheda sezione vai ordina lingua`),
  money:
    /price|amount|total$|fee$|preis|betrag|gebuhr|gebot|prix|montant|precio|importe|puja|prezzo|importo|cost|tip$|^bid|insurance|versicherung|assurance|seguro|assicurazione|donation|spende|kosten|surcharge|zuschlag|deposit|kaution|^(?:sub|grand)?total|^sum(?:me?)?$|^gift$|^extra$/,
  /** But not the name of a medicine. */
  person:
    /name(?! of an? |[a-z])|(?<![a-z])(?:(?:pre)?nome?(?![a-z])(?! d)|nombre(?! de|[a-z])|apellidos?|cognome|(?:e-?)?mail|(?:tele|mobil|cell)?(?:phone|telefon)|correo)|(?<![a-z])(?:jmeno|prijmeni|imi[eę]|nazwisko|naam|navn|namn|nimi|puhelin|nume|prenume|nev$)(?![a-z])|^ad(?:i|iniz)?(?: soyad[a-zı]*)?$|имя|фамилия|телефон|ονομα|τηλεφωνο|이름|성함|전화|氏名|名前|姓|電話|电话|手机/,
  /** Where somebody lives or was born, and the numbers that are theirs alone. */
  home: /(?<!ip |mac |web ?|site )(?:address|adress|anschrift|adres(?!sat))|direccion|domicilio|indirizzo|endereco|morada|(?<![a-z])(?:street|strasse|rue|calle|rua|ulica|straat)(?![a-z])|住所|地址|주소|адрес|birth|geburt|nacimiento|naissance|nascita|nascimento|geboorte|urodz|生年月日|出生|рожден|passport|reisepass|ausweis|(?<![a-z])(?:mobile|handy|movil|cellulare|portable|tel|iban|dni|ssn|ahv|bsn|pesel|nif)(?![a-z])|codice fiscale|social security/,
} as const

/** Labels of controls, by what somebody wants who presses them. */
export const wants = {
  looks:
    /^(?:show(?! up)|more|find out more|learn more|read|see(?! you)|view|load (?:more|all|older|newer|earlier|next|previous)|expand|details?|dettagli|detalles?|einzelheiten|refresh|reload|sort|filter|menu|browse|older|newer|anzeigen|mehr|weitere|aktualisieren|sortieren|ver|mas|mostrar|ordenar por|consult(?:ar?|er)|voir|afficher|trier|lire|en savoir plus|leer|scopri|plus de|mostra|vedi|altri|szczego[lł]y|zobacz|pokaz|wiecej|更多|查看|显示|もっと)(?![a-z])|^(?:go|los|open|offnen)$|(?:zeigen|ansehen)$/,
  /** What was typed goes along with these. */
  searches:
    /^(?:search|find|look up|filter|calculate|estimate|translate|compare|show (?:results|all|prices)|suchen|suche(?! \p{L})|finden|filtern|ergebnisse|nachsehen|berechnen|buscar|filtrar|calcular|(?:re)?chercher|trouver|filtrer|calculer|cerca|trova|filtra|calcola|zoeken|szukaj|搜索|查找|検索|さがす|探す|sok(?! om)|søg|haku?|hae|ara(?! [a-z])|hledat|hladat|keres(?:es)?|искать|найти|поиск|검색|찾기)(?![a-z])/u,
  toGoOn:
    /^(?:next|next step|continue|proceed|back|weiter|fortfahren|zuruck|siguiente|seguir|continuar|volver|(?:etape )?suivante?|continuer|avanti|continua|prosegui|indietro|volgende|verder|dalej|proximo|seguinte|dalsi|nasta|fortsatt|næste|neste|seuraava|jatka|devam(?: et)?|tovabb|다음|下一步|次へ|далее|далі)$|^(?:continue|proceed|weiter|continuar|continuer|avanti|continua) (?:to|zu[rm]?|a|al|alla|au|vers) /,
  toSignIn:
    /^(?:log ?in|sign ?in|log ?on|einloggen|anmelden|iniciar sesion|entrar|acceder|se connecter|connexion|accedi|inloggen|zaloguj|登录|ログイン)/,
  /** Beside a sign-in, for whoever has no account, or needs none. */
  toBeGuest:
    /(?<![a-z])(?:as an? guest|guest checkout|(?:without|no) (?:an? )?(?:account|login|registration|registering|signing (?:in|up))|als gast|ohne (?:kunden)?(?:konto|anmeld\w*|registrier\w*|login)|(?:en tant qu|comme )\W?invitee?|sans (?:compte|creer (?:de|un) compte|inscription|m'inscrire)|como invitad[oa]|sin (?:cuenta|registr\w*|iniciar)|come ospite|senza (?:account|registra\w*|accedere)|como (?:convidad[oa]|visitante)|sem (?:conta|registo|cadastro|registar)|zonder (?:account|inloggen|registr\w*)|(?:utan|uten|uden) (?:konto|(?:at )?(?:logg?a?e? in[nd]?|registrer\w*))|som (?:gast|gjest|gæst|gaest)|jako gosc|bez (?:konta|rejestracji|logowania|registrace|prihlaseni)|vieraana|ilman tilia|vendegkent|misafir olarak|uye olmadan|ca oaspete|fara cont)(?![a-z])|как гость|без регистрации|游客|访客|免登录|ゲスト|비회원/,
  /** As somebody new. */
  toJoin:
    /(?<![a-z])(?:join|register|sign ?up|subscribe|(?:create|open) (?:an? |my |your )?(?:new )?account|become an?|registrieren|beitreten|(?:konto|account) (?:erstellen|anlegen|eroffnen)|neues konto|(?:mitglied|kund(?:e|in)) werden|abonnieren|crear (?:una |mi )?cuenta|registrar(?:se|me)?|registrate|unirse|unete|suscrib\w*|s'inscrire|(?:je )?m'inscri\w*|creer (?:un |mon )?compte|s'abonner|registrati|iscriviti|crea (?:un )?account|criar (?:uma )?conta|cadastr\w*|inscrever-se)(?![a-z])|注册|註冊|新規登録|회원 ?가입/,
  cookies:
    /cookie|(?:accept|allow|reject|decline) all|alle[sn]? (?:akzeptieren|ablehnen)|notwendige|erforderliche|necessary|tout (?:accepter|refuser)|refuser|aceptar todo|rechazar|accetta tutto|rifiuta/,
  toSave:
    /^(?:save|update|change|apply|speichern|sichern|andern|ubernehmen|guardar|cambiar|enregistrer|modifier|salva(?:re)?|opslaan|zapisz)(?![a-z])|^保存(?:する|更改)?$/,
  /** Behind each answer of a summary. */
  toCorrect:
    /^(?:change|edit|andern|bearbeiten|cambiar|editar|modificar?|modifier|modifica|alterar|wijzigen|zmien|edytuj|andra|endre|rediger)$|^(?:修改|编辑|変更)$/,
  /** What somebody agrees to beside an order, or how “0.33 € a day” is billed. No station in Rome, and not how a used thing is. */
  toReadTerms:
    /(?<![a-z])(?:terms|(?<!(?:air|weather|road|snow|traffic) )conditions|t ?& ?cs?|(?:small|fine) print|agb|[a-z]*bedingungen|konditionen|kleingedruckte[sn]?|condiciones|terminos|letra pequena|cg[uv]|condizioni|condicoes|termos|voorwaarden|regulamin|warunki|(?:price|pricing|billing) details|(?:preis|tarif|prijs)details|detalles del precio|details? (?:du|des) (?:prix|tarifs?)|dettagli del prezzo|detalhes do preco|szczegoly ceny)(?![a-z])|条款|條款|细则|細則|价格说明|服务协议|利用規約|料金詳細|이용약관/,
  /** Beside a trial it is where the price of what follows stands, if anywhere. */
  toReadPrices:
    /^(?:learn more|find out more|more (?:info|information|details)|(?:see |view |our |all )?(?:plans?|prices|pricing)(?: (?:and|&) (?:plans?|prices|pricing))?|mehr (?:erfahren|dazu|infos?|informationen)|(?:unsere )?(?:preise|tarife)|en savoir plus|plus d'infos?|(?:nos )?tarifs|mas informacion|saber mas|(?:ver )?(?:precios|tarifas|planes)|scopri di piu|(?:maggiori|piu) informazioni|prezzi|tariffe|saiba mais|precos|meer (?:informatie|info|weten)|lees meer|prijzen|tarieven|dowiedz sie wiecej|cennik|了解更多|价格|詳しく見る|料金|더 알아보기|요금)(?![a-z])/,
  /** Somebody waits for it. */
  toDecide:
    /^(?:accept|approve|decline|reject|annehmen|zusagen|genehmigen|ablehnen|absagen|aceptar|rechazar|accepter|refuser|accett(?:a|are|o)|rifiut(?:a|are|o))(?![a-z])|^(?:接受|拒绝)/,
  /** In French and Italian the same word cancels an order. */
  toTakeBack: /^(?:undo|ruckgangig(?: machen)?|deshacer|desfazer|ongedaan maken|cofnij|撤[销消]|元に戻す)$/,
  toAnswer: /^(?!no\.? ?\d)(?:yes|ja|si|oui|sim|tak|ok|no|nein|non|nee|confirm|是|はい)(?![a-z])/,
} as const

/** Something that is said, and no sign or number. */
export const isWord = /\p{L}{3}|\p{Lo}/u

/** A number, or a mix of letters and digits: it names one thing. "step-2" doesn't. */
export const isToken = (part: string) =>
  /^(?:\d+|(?=.*\d)(?=.*[a-z])[\w-]{6,})$/i.test(part) && !/^[a-z]+(?:[-_][a-z]+)*[-_]?\d{1,3}$/i.test(part)

/** As somebody reads an address: “/запись” and “/❌”, and not “/%D0%B7%D0%B0”. What could part a line stays packed. */
export const inOwnLetters = (address: string): string =>
  address.replace(/(?:%[\da-f]{2})+/gi, (signs) =>
    safely(() => decodeURIComponent(signs), signs).replace(/[^\p{L}\p{M}\p{N}\p{So}%]/gu, encodeURIComponent),
  )

/** “garantie2ans” is said, and “lampe-mond-4471” is a thing. */
const isReadable = (text: string): boolean => /^(?=.*\p{L}{5})\p{L}*\d{1,3}\p{Ll}+$/u.test(text)

/** “2-nights-booked”, “END-MY-LEASE” and “renew24Months” are said, and “a8f1c2” is a key: no program makes up long words, and few numbers. */
export function readsAsWords(text: string): boolean {
  if (isPhrase.test(text)) return true
  const parts = text.match(/\p{Lu}?\p{Ll}+|\p{Lu}+|[\p{Lo}\p{M}]+|\p{Nd}+/gu) ?? []
  const words = parts.filter((part) => /^(?:\p{L}{3,}|[\p{Lo}\p{M}]{2,})$/u.test(part))
  const numbers = parts.filter((part) => /^\p{Nd}/u.test(part))
  // “buy10shares5funds3gold”
  const most = numbers.length < 3 ? words : words.filter((part) => part.length > 3)
  return most.length > 0 && most.join('').length * 2 >= parts.join('').length
}
const isPhrase = /^(?=.*\p{L}{3})(?:\p{L}+|\p{Nd}{1,4})(?:[-_./:+](?:\p{L}+|\p{Nd}{1,4}))+$/u

/**
 * What a program has made up, and nobody could read: it is longer than any word, day, price or seat, and has more sorts of signs. How it is written proves that,
 * and never what it is called. All else is told as it stands, since “24M-2P-49EUR” are two years for two.
 */
export const isKey = (text: string): boolean => madeUp.test(text) && !readsAsWords(text) && !isAccount(text)
const madeUp =
  /^(?=(?:[\d-]*[a-f]){3})(?:-?[\da-f]){16,}$|^(?=.*\d)(?=.*[a-z])(?=.*[A-Z])[\w+/=-]{16,}$|^(?=(?:\d*[a-z]){5})[\da-z]{20,}$|^(?=(?:\d*[A-Z]){5})[\dA-Z]{20,}$/

/** The number of one at a bank, as it is written in most countries: its third and fourth sign prove all others. */
export function isAccount(text: string): boolean {
  const signs = text.replaceAll(' ', '')
  if (!/^[A-Z]{2}\d{2}[\dA-Z]{11,30}$/.test(signs)) return false
  const digits = (signs.slice(4) + signs.slice(0, 4)).replace(/[A-Z]/g, (sign) => `${Number.parseInt(sign, 36)}`)
  return BigInt(digits) % 97n === 1n
}

/** Tokens and endings say nothing. */
export function wordsIn(text: string): string[] {
  if (isToken(text) && !isReadable(text)) return []
  return plain(inOwnLetters(text).replace(/([a-z\d])([A-Z])/g, '$1 $2'))
    .replace(/\b(check|sign|log) (out|up|in)\b/g, '$1$2')
    .split(/[^\p{L}\p{N}]+/u)
    .map((word) => word.replace(/\d+$/, ''))
    .filter(
      (word) =>
        /\p{L}/u.test(word) && !/^(?:php|do|aspx?|cgi|jsp|pl|html?|json|js|css|png|jpe?g|gif|webp|svg)$/.test(word),
    )
}

/** "Terça-feira" is mostly written "terça". */
export const inShort = (text: string): string => text.replaceAll('-feira', '')
/** "5 p.m." is written "pm", too. */
export const lettersOf = (text: string): string[] =>
  text.replace(/([ap])\. ?m\.?/gi, '$1m').match(/\p{L}[\p{L}\p{M}]*/gu) ?? []
