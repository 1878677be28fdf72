import { numberWords } from '#rules/records/amounts'
import { codes, goesOn, otherCode, pins, tells, words } from '#rules/safety/secret-names'
import { has, isCode, isYear } from '#rules/safety/secret-shapes'

/**
 * Numbers that open something. Whatever is locked has prices, hours and rooms beside it, too: how much must speak for a
 * number depends on how many others the thing has.
 */

/** These have no number but the one that opens them. */
const locks = words(
  `padlock, bikelock, lockbox, keybox, key box, key safe, keypad, suitcase, briefcase, voicemail, sim card, caja fuerte, caja de seguridad, caja de llaves, candado, cerradura, maleta, maletín, tarjeta sim,
  coffre, coffre-fort, cadenas, antivol, serrure, valise, mallette, carte sim, digicode, cassaforte, lucchetto, serratura, valigia, valigetta, bauletto, cassetta delle chiavi,
  cofre, cadeado, tranca, fechadura, mala, caixa de chaves, cartão sim, kluis, sleutelkluis, simkaart, 保险柜, 保险箱, 保險箱, 行李箱`,
  `lock(?! ?(?:screen|in|out|down|up))|(?<=(?:^|['’]s |(?:the|my|our|his|her|hotel|gun|wall|la|die|der|den|dem|meine?n?|mijn|de) ))(?:safe|sim)(?! (?:bet|choice|option|side|place|way|word|mode|distance|to \\p{L}|enough))|tresor\\p{L}*|koffer\\p{L}*|simkarte|fahrradkette|(?:fahrrad|rad|zahlen|vorhänge|bügel|ketten|kabel|spind)-?schloss|schlüssel(?:box|safe|tresor|kasten)|bo[iî]te à clés?|(?:fiets|hang|cijfer)slot|(?<![解开])[锁鎖](?!屏)`,
)
/** These ring at an hour, too. */
const alarms = words('alarm, alarma, alarme, allarme, antifurto, 报警器, 警报器, 警報器', 'alarm(?:anlage|code)\\p{L}*')
/** "Locker 212" tells no code, but "my locker is 6274" does. */
const lockers = words(
  `locker, lockers, front door, back door, side gate, side door, taquilla, casillero, cancela, portón, casier, portail, portillon, armadietto, portone, cancello, cancelletto, armário, cacifo,
  portão, kluisje, voordeur, poort, 柜, 大门`,
  '(?:spind|schlie(?:ß|ss)fach|haustür|(?:garten|hof|garagen|einfahrts)tor)\\p{L}*',
)
/** "The phone is 1299" and "my bike is 2019" are prices and years. */
const belongings = words(
  `garage, gate, mailbox, phone, iphone, ipad, tablet, laptop, computer, bike, scooter, trunk, intercom, shed, storage, barn, gym, parking, handy, telefon, rechner, briefkasten, packstation, schranke, schuppen,
  garaje, cochera, trastero, telefonillo, barrera, buzón, móvil, celular, tableta, ordenador, bici, gimnasio, cave, barrière, interphone, boîte aux lettres, téléphone, mon tel, tablette, ordi, rad, trottinette,
  cantina, citofono, sbarra, telefono, cellulare, palestra, garagem, interfone, telemóvel, bicicleta, academia, schuur, telefoon, fiets, 车库, 車庫, 手机, 手機, 平板, 电脑, 健身房`,
  '(?:fahrrad|garagen|\\p{L}*keller|tiefgarage|vélo)\\p{L}*',
)
/** Doors and rooms have numbers of their own. */
const rooms = words(
  `door, building, entrance, office, pool, cellar, basement, bathroom, elevator, lift, flat, apartment, airbnb, get in, get into, comes in, büro, schloss, schrank, haus, eingang, einfahrt, treppenhaus, aufzug,
  zu kommen, reinkommen, puerta, edificio, portal, ascensor, consigna, oficina, piso, porte, immeuble, bureau, appartement, entrée, ascenseur, consigne, entrer, rentrer, porta, palazzo, ascensore, ingresso, ufficio, entrare,
  portaria, prédio, elevador, catraca, entrada, entrar, escritório, apartamento, deur, kantoor, 门, 門, 楼`,
  `(?:\\p{L}*tür|(?:garten|ferien)haus|wohnung)\\p{L}*|tore?s?|(?:opens|se abre|si apre|s['’]ouvre|abre|geht auf)(?= (?:with|con|col|avec|com|mit))`,
)
/** How it is opened: "press 4471", "geht mit 4471 auf" */
const acts = words(
  'with, w/, use, hit, mit, stern, pon, con, col, usa, avec, fais, faire, fai, met, 按, 输入, 用',
  `(?<!\\.)com|(?:press|punch|typ|enter|dial|push|drück|tipp|wähl|gib|marc|puls|tecl|introduc|tap|compos|prem|digit|inseri|apert|toets|druk)\\p{L}{0,4}(?: (?:in|you|du|tu|sie|man|je))?`,
)
/** Whoever says so tells no price. */
const keeps = words(
  'note to self, keep in mind, jot down, por si acaso, nicht vergessen, vergiss nicht, niet vergeten, onthoud, 记, 别忘',
  `remember|(?:if|in case) i forget|(?:don['’]?t|do not) (?:let me )?forget|merk|merken?|notiere?|speicher\\p{L}*|(?:recu[ée]rda|ap[uú]nta|an[oó]ta|gu[aá]rda|ricorda|segna|annota|lembra|mémorise|retiens|rappelle|note|garde)\\p{L}{0,5}|n['’]oublie pas|n[oã]o? (?:l[oa] )?(?:olvides|esque[çc]\\p{L}+)|non dimentic\\p{L}+`,
)
/** Whoever buys one speaks of its price. */
const bought = words(
  `cost, costs, price, pay, paid, buy, bought, order, kostet, preis, zahlen, bezahlen, kaufen, bestellung, cuesta, precio, pagar, comprar, pedido, coûte, prix, payer, acheter, commande,
  costa, prezzo, pagare, comprare, ordine, custa, preço, bestelling, 元, 钱, 订单`,
)
/** A number behind one of these is a time, a price or a page. */
const labels = words(
  `in, on, since, until, till, by, at, from, for, over, about, under, page, costs, cost, floor, no, room, flat, apartment, flight, level, line, bus, train, spot, row, seat, port, model, modell, modelo, modèle, modello, order, every, shows, weighs, wiegt, pesa, pèse, street, um, seit, bis, ab, am, im, von, für,
  nr, kostet, zeile, linie, zug, zimmer, platz, zeigt, desde, hasta, por, para, cuesta, habitación, of, depuis, à, au, pour, coûte, chambre, dal, al, alle, per, da, costa, stanza, às, quarto, om, kamer, 在, 房间, 号, 号码, 了, 要`,
  `\\p{L}+(?<!geheim)nummer|\\p{L}+(?:straße|strasse)`,
)

/** How much speaks for a number: it stands beside a thing, is told of it, or is typed or called a code. */
const [beside, told, typed] = [1, 2, 3]

const little = `(?:\\p{L}{1,3}|[dn]ell[aeo]|mein\\p{L}*|unser\\p{L}*|minha|chez|dans)`
const between = `(?:(?:\\s${little}){0,2}\\s[\\p{L}'’]+)?(?:(?:\\s${little}){1,2}(?:\\s[\\p{L}'’]+)?)?[\\s,(]*`

/** How much must speak for a number of each. */
const things = [
  { names: locks, needed: beside },
  { names: alarms, needed: beside },
  { names: lockers, needed: told },
  { names: belongings, needed: told },
  { names: rooms, needed: typed },
].map((thing) => ({ ...thing, isBeside: new RegExp(`(?:${thing.names.source})${between}$`, 'iu') }))
/** "0730", "0600-2200", "4900", "212" and phone numbers */
const isHour = /^(?:(?:[01]\d|2[0-3])[0-5][05](?:-\d{4})?|\d{1,3}00|\d{3}|\d{3}-?\d{4,})$/
/** "1299", "1250" and "2019" */
const isPrice = /^\d{1,4}[059]$|^(?:19|20)\d\d$|\p{L}/u

/** "Padlock 704", "the door: press 4905", "my locker is 6274", "cofre: nove um seis dois", "4471 is my PIN" */
export function numbersIn(sentence: string): string[] {
  const thing = things.find(({ names }) => has(names, sentence))
  if (!thing && !has(pins, sentence)) return []
  const isKept = has(keeps, sentence)
  // "Is the safe 1299 or 1399?"
  const isBought = has(bought, sentence) || (!isKept && /[?？]\s*$/.test(sentence))
  const needed = !thing || isBought ? typed : isKept ? beside : thing.needed
  const found = Array.from(sentence.matchAll(numbers), ({ 0: number, index }) => {
    const before = sentence.slice(Math.max(0, index - reach), index)
    const proof = proofOf(number, before, sentence.slice(index + number.length), thing?.names === locks, isKept)
    // "The phone's step count: 8417"
    const isElse = () => isPrice.test(number) || !thing!.isBeside.test(before.replace(isTold, ''))
    const isOther = thing?.names !== locks && (isHour.test(number) || (thing?.names === belongings && isElse()))
    return { number, proof: proof < typed && isOther ? 0 : proof }
  })
  // "Locker 212, code 0639"
  const most = Math.max(needed, ...found.map(({ proof }) => proof))
  return found.filter(({ proof }) => proof === most).map(({ number }) => number)
}
const reach = 70

/** Whether a thing is opened there, and no account. */
export const opensThing = (text: string): boolean =>
  things.some(({ names }) => has(names, text)) && numbersIn(text).length > 0

function proofOf(number: string, before: string, after: string, isLock: boolean, isKept: boolean): number {
  if (!isNumber(number) || !(ends.test(after) || opens.test(after)) || isModel.test(before)) return 0
  const isNamed = has(codes, before) || has(pins, before)
  // "Compared with 2019"
  if (isTyped.test(before) && (!isYear(number) || isLock || isNamed)) return typed
  if (labelled.test(before) || (!isLock && numbered.test(before)) || has(otherCode, before + after)) return 0
  if (opens.test(after) || (isNamed && (!isYear(number) || isTold.test(before)))) return typed
  if (isTold.test(before)) return told
  const isNear = things.some(({ needed, isBeside }) => (isKept || needed === beside) && isBeside.test(before))
  return isNear && !isYear(number) ? beside : 0
}
const isNumber = (number: string) => isCode(number) || !/^\S+$/.test(number) || !/\d/.test(number)

const digit = `(?:${[...numberWords].flatMap(([name, value]) => (value >= 1 && name.length > 1 ? name : [])).join('|')}|zero|null|eins|zwo|uno|cero|zéro|meia|nul|een|twee|drie|vijf|zes|zeven|negen)`
const turn = '\\d{1,2}\\s(?:right|left|rechts|links|derecha|izquierda|droite|gauche|destra|sinistra|direita|esquerda)'
const letter = '(?!\\p{Script=Han})[\\p{L}\\d]'
const numbers = new RegExp(
  `(?<!${letter}|\\d[.,:/ -]|[€$£+/-]|[/?&]\\S{1,80})(?:${turn}(?:,?\\s${turn})+|\\d{4}(?:[ -]\\d{4}){3}|3[47]\\d{2}[ -]\\d{6}[ -]\\d{5}|\\d(?:\\s\\d){2,7}|${digit}(?:[\\s,-]{1,2}(?:oh|${digit})){2,}|[*#]?[a-z]{0,2}\\d[a-z\\d-]*[#*]?)(?!${letter}|[.,:/ -]\\d)|[零〇一二三四五六七八九]{3,}`,
  'giu',
)

/** What is counted is none of these. */
const follows = words(
  `i think, remind, he, she, we, you, they, it, its, my, your, our, unless, by, near, next, inside, during, again, twice, first, always, just, not, only, with, today, hash, pound, star,
  ich, du, er, sie, wir, man, dann, danach, falls, nach, vor, mit, neben, heute, immer, nur, nicht, also, rein, ab, zu, gestellt, gesetzt, raute, stern, yo, tú, luego, después, con, sin, siempre, hoy, almohadilla, asterisco,
  je, tu, il, elle, on, car, chez, avec, sans, toujours, dièse, étoile, io, poi, dopo, dal, dalla, sempre, oggi, cancelletto, eu, ele, depois, com, sem, sempre, hoje, não, ik, hij, dan, als, want, bij, met, altijd`,
)
/** The sentence ends there, or goes on with anything but what is counted. */
const ends = new RegExp(
  `^["'”“»)]*\\s*(?:$|[,;:.!?)…，。；！？–—-]|${goesOn.source}|${follows.source}|(?![元块米张个行字次年号楼平寸度人岁页分秒公件点买])\\p{Script=Han})`,
  'iu',
)
const labelled = new RegExp(`${labels.source}(?:\\s${tells.source})?[\\s:#.]*$`, 'iu')
/** A padlock has no number but that which opens it. */
const numbered = new RegExp(`(?<!\\p{L})(?:number|nummer|num[eé]ro|número)(?:\\s${tells.source})?[\\s:]*$`, 'iu')
/** "FritzBox 7590", "ICE 1074" */
const isModel = /(?!SIM|PIN|PUK|CV[CV])(?<!\p{L})\p{Lu}\p{L}*\p{Lu}\p{L}*\s$/u
const isTold = new RegExp(
  `(?:[:=：?]|是|['’]s|(?:${tells.source}|(?<!\\p{L})(?:to|auf|has|have|hat|tiene|ha|heeft|tem|got|wants|needs|takes|will|braucht|quiere|lleva|veut|prend|vuole|quer|wil))(?:\\s(?:el|il|le|o))?)["“„«\\s]*$`,
  'iu',
)
const isTyped = new RegExp(
  `(?:(?:${acts.source})(?:\\s(?:el|il|lo|le|o))?|${pins.source}(?:\\s${tells.source})?)[:\\s"“„«]*$`,
  'iu',
)
const opens = new RegExp(
  `^,?\\s*(?:drücken|kommst|geht|(?:ein)?tippen|eingeben|(?:in)?toetsen|(?:opens|unlocks|öffnet|abre|ouvre|apre)(?!\\p{L})|(?:is|ist|es|est|è|é|as|als|como|comme|come)\\s(?:${little}\\s){0,2}(?:${codes.source}|${pins.source}))`,
  'iu',
)
