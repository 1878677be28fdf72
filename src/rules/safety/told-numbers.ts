import { isSlip } from '#rules/asks/slips'
import { numberWords } from '#rules/records/amounts'
import { codes, goesOn, otherCode, pins, saidBehind, tells, unspaced, words } from '#rules/safety/secret-names'
import { has, isCode, isYear } from '#rules/safety/secret-shapes'

/**
 * Numbers that open something. There are endless ways of telling one: whoever speaks of a padlock and names a number has
 * told it, unless it is something else that has a name, like a price, an hour, a size or a room. Those are listed here.
 */

/** The same in languages of which little else is known: a safe, a padlock, a suitcase, an alarm. */
const locksElsewhere = [
  'két sắt|tủ sắt|ổ khóa|χρηματοκιβ\\p{L}+|λουκέτ\\p{L}+|βαλίτσ\\p{L}+|συναγερμ\\p{L}+|sejf\\p{L}*|kłódk\\p{L}*|walizk\\p{L}*|trezor\\p{L}*|visac\\p{L}+ zám\\p{L}+|széf\\p{L}*|lakat\\p{L}*|bőrönd\\p{L}*',
  'çelik kasa\\p{L}*|kasanın|asma kilit\\p{L}*|kassaskåp\\p{L}*|hänglås\\p{L}*|pengeskab\\p{L}*|hængelås\\p{L}*|hengelås\\p{L}*|kassakaap\\p{L}*|riippuluk\\p{L}*|seif\\p{L}*|lacăt\\p{L}*|brankas|gembok',
  'сейф\\p{L}*|чемодан\\p{L}*|навісн\\p{L}+ замк\\p{L}*|금고|자물쇠|金庫|南京錠|スーツケース|(?:รหัส)?ตู้เซฟ(?:คือ)?|แม่กุญแจ|ה?כספת|ה?מנעול|ال?خزنة|ال?قفل|तिजोरी|ताल[ाे]',
  // The code of a door, a gate and an intercom
  '(?:deur|poort|toegangs)code|(?:port|dörr|grind)kod\\p{L}*|(?:dør|port|inngangs)kode\\p{L}*|ovikood\\p{L}*|(?:kapu|ajtó)kód\\p{L}*|(?:kapı|bina|apartman|garaj)\\p{L}* (?:şifre|kod)\\p{L}*',
  'kod\\p{L}* (?:do|od) (?:drzwi|bramy|domofonu|furtki|garażu|klatki)|kód\\p{L}* (?:od|ke?|do) (?:dve[rř][ií]|brán\\p{L}+|vrat\\p{L}*|vchod\\p{L}+|garáž\\p{L}*)|cod\\p{L}* (?:de )?(?:la )?(?:ușă|ușii|interfon\\p{L}*|poart[ăa])',
  "код\\p{L}* (?:от |від |на )?(?:двер\\p{L}+|домофон\\p{L}*|подъезд\\p{L}*|під['’ʼ]їзд\\p{L}*|ворот\\p{L}*|калитк\\p{L}+|хвіртк\\p{L}+|гараж\\p{L}*)|κωδικ\\p{L}+ (?:της |του )?(?:πόρτας|εισόδου|γκαράζ|πολυκατοικίας)",
  'รหัส(?:ประตู|บ้าน|รั้ว|คอนโด)[\\p{L}\\p{M}]*|(?:mật khẩu|mã(?: số)?) (?:cửa|cổng)|kode (?:pintu|gerbang|pagar)|رمز (?:الباب|البوابة|المدخل)|קוד (?:ה?דלת|ה?שער|ה?כניסה|ה?בניין)|(?:दरवाज़े|गेट) का (?:कोड|पासवर्ड)|パスコード|도어락',
].join('|')
/** These have no number but the one that opens them. */
const locks = words(
  `key box, key safe, pin pad, cash box, sim card, sim karte, esim, tastenfeld, geldkassette, fahrradkette, caja fuerte, caja de seguridad, caja de llaves, tarjeta sim, carte sim, puce, coffre-fort, cassetta delle chiavi, scheda sim,
  scheda del telefono, mala, caixa de chaves, cartão sim, chip, simkaart, 保险柜, 保险箱, 保險箱, 行李箱, 手机卡, sim卡, 报警器, 警报器, 警報器, 警报, 钥匙盒, 鑰匙盒`,
  `${locksElsewhere}|(?:padlock|bikelock|lockbox|keybox|keypad|strongbox|suitcase|briefcase|voicemail|\\p{L}*tresor|\\p{L}*koffer|simkarte|schlüssel(?:box|safe|tresor|kasten|kast[le]|kästchen)|alarm(?:anlage|code)|candad|cerradura|malet|cadenas|antivol|serrure|valise|mallette|coffre|digicode|lucchett|cassafort|serratur|valig|bauletto|tastierin|antifurt|cofre|cadead|fechadura|tranca|kluis|sleutelkluis|antirrobo|cerrojo|verrou)\\p{L}*|(?<!to )lock(?! ?(?:screen|in|out|down|up|the|my|all|your))|\\p{L}*(?<!jagd|lust)schloss|bo[iî]te à clés?|(?:fiets|hang|cijfer)slot|(?:burglar|house|shop) alarm|(?:hotel|waffen)safe|(?<!(?:is|are|be|it|so|very|not|too|stay|keep|feels?|more|as|how|pretty|quite) )safe(?! (?:bet|choice|option|side|place|way|word|mode|distance|to \\p{L}|enough))|(?<=(?:^|['’]s |(?:the|my|our|his|her|new|la|nuova|nueva|nouvelle|die|der|de[nmr]|[iaz]m|neuen?|meine?r?n?|mijn|de) ))sim(?!,)|(?<![解开])[锁鎖](?!屏)`,
)
/** "Locker 212" is the number on its door. */
const numbered = words(
  'armário, cacifo',
  '(?:locker|spind|schlie(?:ß|ss)fach|taquilla|casiller|casier|armadiett|kluisje)\\p{L}*',
)
const gates = words(
  `front door, back door, side gate, side door, side entrance, garage door, la cancela, a cancela, portón, verja, cochera, trastero, portail, portillon, porte cochère, porte du garage, porte d'entrée, portone, cancello, cancelletto, portão,
  portaria, voordeur, poort, 柜, 柜子, 大门, 单元门, 院门, 车库门, 栏杆`,
  `(?:haustür|hoftür|kellertür|(?:garten|hof|garagen|einfahrts)tor)\\p{L}*|${numbered.source}`,
)
const alarms = words('alarm, alarma, alarme, allarme')
/** Of these, a number must be told as one that opens something: they cost money, and houses have numbers of their own. */
const belongings = words(
  `phone, cell, cellphone, mobile, smartphone, iphone, android, ipad, tablet, kindle, laptop, macbook, computer, pc, smartwatch, bike, scooter, luggage, trunk, drawer, cupboard, cabinet, diary, toolbox, handy, telefon, rechner, rad,
  reisetasche, schublade, tagebuch, werkzeugkiste, móvil, celular, cel, teléfono, tableta, portátil, ordenador, compu, reloj, bici, equipaje, armario, cajón, diario, portable, téléphone, tel, tablette, ordi, ordinateur, montre, vélo,
  trottinette, armoire, tiroir, telefono, telefonino, cellulare, portatile, orologio, armadio, cassetto, telemóvel, telefone, notebook, computador, relógio, bicicleta, bagagem, gaveta, diário, telefoon, fiets, 手机, 手機, 平板, 电脑, 笔记本, 手表, 电话卡,
  箱子, 拉杆箱, 公文包, 抽屉, 日记本, 电瓶车, 휴대폰, 핸드폰, 노트북, 태블릿, スマホ, 携帯, パソコン, タブレット`,
  '(?:fahrrad|\\p{L}*schrank|kast(?:e?r?l|ler)|kästchen)\\p{L}*',
)
const rooms = words(
  `garage, gate, mailbox, postbox, letterbox, intercom, buzzer, shed, storage, barn, gym, parking, car park, barrier, turnstile, cabin, cottage, caravan, boat, door, building, entrance, lobby, office, server room, pool, cellar, basement,
  bathroom, laundry room, changing room, elevator, lift, flat, apartment, airbnb, courtyard, get in, get into, comes in, briefkasten, packstation, schranke, schuppen, büro, serverraum, hütte, laube, wohnwagen, eingang, hofeinfahrt,
  einfahrt, pforte, treppenhaus, aufzug, fahrstuhl, umkleide, waschküche, tiefgarage, zu kommen, reinkommen, garaje, telefonillo, interfono, portero automático, barrera, buzón, barco, barca, cassetta postale, casella postale,
  caixa de correio, caixa postal, puerta, patio, edificio, portal, ascensor, consigna, oficina, piso, apartamento, comunidad, urbanización, piscina, sótano, bodega, vestuario, gimnasio, cabaña, caravana, torno, cave, barrière, interphone,
  boîte aux lettres, porte, immeuble, hall, résidence, bureau, appartement, appart, gîte, chalet, cabane, bateau, entrée, ascenseur, consigne, vestiaire, salle de sport, sous-sol, local, piscine, entrer, rentrer, cantina, citofono, sbarra,
  palestra, porta, palazzo, condominio, androne, cortile, ascensore, ingresso, ufficio, appartamento, box, serranda, saracinesca, spogliatoio, baita, camper, tornello, ripostiglio, entrare, garagem, interfone, academia, ginásio, prédio,
  elevador, catraca, entrada, entrar, escritório, apê, condomínio, pátio, porão, vestiário, chalé, depósito, bicicletário, schuur, deur, kantoor, 车库, 車庫, 健身房, 门, 門, 楼, 电梯, 仓库, 对讲机, 民宿, 公寓, 办公室, 机房, 地下室, 更衣室, 小区, 道闸, 泳池, 信箱, 현관, 도어락, 대문, 출입문, 사물함, 택배함, 우편함, 차고, 창고, 사무실, 건물, 아파트, 玄関, ドア, オートロック, ロッカー, 宅配ボックス, 勝手口, 倉庫, 事務所, オフィス, マンション`,
  `(?<!\\p{L})문(?!\\p{L})|(?:garagen|\\p{L}*keller|\\p{L}*tür|\\p{L}*haus|\\p{L}*wohnung|gegensprech)\\p{L}*|\\p{L}*tore?s?`,
)
const others = new RegExp(`${belongings.source}|${rooms.source}`, 'giu')

/** "0730", "0600-2200" and "4900" */
const hour = '(?:[01]\\d|2[0-3])[0-5][05](?:-\\d{4})?|\\d{1,3}00'
/** What a number that stands beside each of them may be as well. */
const things = [
  { names: locks, isElse: /^\d{9,}$/, isSure: true },
  { names: gates, isElse: /^(?:\d{3}|\d{1,3}00)$/, isSure: true },
  { names: alarms, isElse: new RegExp(`^(?:${hour})$`), isSure: true },
  // "The phone is 1299", "the garage is 212"
  { names: others, isElse: new RegExp(`^(?:${hour}|\\d{3}|\\d{3}-?\\d{4,})$`), isSure: false },
  { names: pins, isElse: /^\d{3}$/, isSure: false },
]

/** "Padlock 704", "the door: press 4905", "my locker is 6274", "cofre: nove um seis dois", "4471 is my PIN" */
export function numbersIn(message: string): string[] {
  const thing = things.find(({ names }) => has(names, message))
  if (!thing) return []
  const isOpened = has(opening, message)
  let former = { number: '', end: 0, proof: 0, isOfCode: false }
  const all = Array.from(message.matchAll(numbers)).filter(([number]) => isNumber(number))
  const found = all.map(({ 0: number, index }) => {
    const before = message.slice(Math.max(0, index - reach), index)
    const after = message.slice(index + number.length, index + number.length + reach)
    const proof = isOther(number, before, after) ? 0 : proofOf(number, before, after, thing, isOpened)
    const between = message.slice(former.end, index)
    // "Door code 4471 and the gate is 9920"
    const isAlike =
      former.proof === 2 &&
      former.number.length === number.length &&
      !isOnDoor.test(before) &&
      things.some(({ names }) => has(names, between))
    // "Door code 2580 and the code of the gate 1122"
    const isAnew = former.number.length === number.length && isSlip(between)
    const isNext = former.end > 0 && proof > 0 && (isAlike || has(codeOrPin, between))
    // "Code du portail 1480, code du garage 9931": both are told alike.
    if (isNext && former.isOfCode) former.proof = 2
    const isOfCode = proof > 0 && behindCode.test(before)
    former = { number, end: index + number.length, proof: isNext ? 2 : isAnew ? former.proof : proof, isOfCode }
    return former
  })
  // "Locker 212, code 0639"
  const most = Math.max(1, ...found.map(({ proof }) => proof))
  return found.filter(({ proof }) => proof === most).map(({ number }) => number)
}
const reach = 70
const codeOrPin = new RegExp(`${codes.source}|${pins.source}`, 'iu')
const behindCode = new RegExp(`(?:${codeOrPin.source})[^\\d,.;!?\\n]{0,30}$`, 'iu')

/** 2 where it is told as what opens the thing, 1 where nothing speaks against it. */
function proofOf(
  number: string,
  before: string,
  after: string,
  thing: (typeof things)[number],
  isOpened: boolean,
): 0 | 1 | 2 {
  const { names, isElse, isSure } = thing
  const isWith = withIt.test(before)
  if (isTyped.test(before) || (isWith && (isSure || isOpened))) return 2
  // "Forged in 1642"
  if (/^1\d{3}$/.test(number) && inYear.test(before)) return 0
  const isTold =
    isWith ||
    told.test(before) ||
    behindCode.test(before) ||
    isBeside.test(before) ||
    // "Nine one one six", "4 1 5" and "741296" are no prices.
    !/\d\d/.test(number) ||
    /^\d{6}$/.test(number) ||
    (/(?:[.!]\s|[。\n])\s*$/.test(before) && /^\s*(?:[,.!，。\n]|$)/.test(after))
  if (isElse.test(number) || !(isSure || isTold || isOpened) || (isYear(number) && !isTold)) return 0
  if (!isOpened && /^\d+$/.test(number) && isOnDoor.test(before)) return 0
  // "The gate is 3520 wide, the car 1845", "fixes the lock (#3171)"
  if (!isTold && (/^#\d+$/.test(number) || has(sizes, before + after))) return 0
  // "Dentist 1430, take the suitcase"
  if (isHour.test(number) && !isTold && !has(names, before)) return 0
  // "The lock was 1299", "is the safe 1299 or 1399?"
  const isPrice = /^[1-9]\d{1,3}[059]$/.test(number)
  if (isPrice && (isAsked.test(after) || !(isSure || (isTold && isOpened)))) return 0
  return (isPrice || !isSure || /^\d{3}$/.test(number)) && has(costs, before + after) ? 0 : 1
}

/** Whether a thing is opened there, and no account: whoever signs in may speak of a phone or a portal as well. */
export const opensThing = (text: string, isSignIn: boolean): boolean =>
  things.some(({ names, isSure }) => (isSure || !(isSignIn || names === pins)) && has(names, text)) &&
  numbersIn(text).length > 0

/** "Nine one one", and no "one" alone. Asked for in the pattern below, three of them would take it a sixth of a second. */
const isNumber = (number: string) =>
  /\d/.test(number) ? isCode(number) || /\s/.test(number) : number.split(/[\s,-]+|(?<=\p{Script=Han})/u).length > 2
const digit = `(?:${[...numberWords].flatMap(([name, value]) => (value >= 1 && name.length > 1 ? name : [])).join('|')}|zero|null|eins|zwo|uno|cero|zéro|meia|nul|een|twee|drie|vijf|zes|zeven|negen)`
/** "Nine one", with which a number in words begins */
export const inWords = new RegExp(`${digit}[\\s,-]{1,2}(?:oh|${digit})|[零〇一二三四五六七八九]{3}`, 'iu')
const turn = '\\d{1,2}\\s(?:right|left|rechts|links|derecha|izquierda|droite|gauche|destra|sinistra|direita|esquerda)'
const letter = `(?!${unspaced})[\\p{L}\\d]`
const numbers = new RegExp(
  `(?<!${letter}|\\p{L}[!#$%&*+^~_]|\\d[.,:/ -]|[€$£+/-]|[/?&]\\S{1,80})(?:${turn}(?:,?\\s${turn})+|\\d{4}(?:[ -]\\d{4}){3}|3[47]\\d{2}[ -]\\d{6}[ -]\\d{5}|\\d(?:\\s\\d){2,7}|\\d\\d\\d?(?: \\d\\d\\d?){1,2}|${digit}(?:[\\s,-]{1,2}(?:oh|${digit}))*|[*#]?[a-z]{0,2}\\d[a-z\\d-]*[#*]?)(?!${letter}|[.,:/ -]\\d)|[零〇一二三四五六七八九]{3,}`,
  'giu',
)

/** The rest of its sentence asks something. */
const isAsked = /^[^.!。！?？\n]*[?？吗嗎]/

/** How it is opened: "press 4471", "geht mit 4471 auf" */
const acts = words(
  'key in, hit, try, stern, prueba, essaie, prova, tenta, 试试, pon, fais, on fait, faire, fai, met, 按, 输入, 输',
  `(?:press|punch|eingeb|typ|enter|dial|push|drück|tipp|wähl|gib|marc|puls|tecl|introduc|tap|compos|prem|digit|inseri|apert|toets|druk|scriv)\\p{L}{0,5}(?: (?:in|you|du|tu|sie|man|je))?`,
)
/** There, something is opened. */
const opening = words(
  'locked, gesperrt, bloqueado, bloqueada, bloqué, bloquée, bloccato, bloccata, travou, keypad, teclado, clavier, boîtier, get in, get into, reinkommen, zu kommen, 开',
  `${acts.source}|${codes.source}|${pins.source}|opens?|öffne\\p{L}*|aufgeh\\p{L}*|geht auf|auf(?=$|[.,!?])|abr[eí]\\p{L}*|ouvr\\p{L}*|apr[eio]\\p{L}*`,
)
const isTyped = new RegExp(
  `(?:${acts.source}|${codes.source}|${pins.source})(?:\\s(?:${tells.source}|el|il|lo|le|o)|[은는이가はが])*[:：\\s"“„«]*$`,
  'iu',
)
const withIt = /(?<!\p{L}|\.)(?:with|w\/|use|mit|con|col|usa|avec|com|met|用)(?:\s(?:el|il|le|o))?\s*["“„«]?$/iu
const told = new RegExp(
  `(?:[:=：?]|[是为成]|['’]s|(?:${tells.source}|(?<!\\p{L})(?:to|auf|has|have|hat|tiene|ha|heeft|tem|got|wants?|needs?|takes|will|braucht|quiere|pide|lleva|veut|demande|prend|vuole|chiede|quer|pede|wil))(?:\\s(?:now|jetzt|ahora|adesso|agora|el|il|le|o))?)["“„«\\s]*$`,
  'iu',
)

/** What it is instead. */
const isOther = (number: string, before: string, after: string) =>
  // "2-9-4" counts nothing.
  !(ends.test(after) || /^\d(?:[ -]\d)+$/.test(number)) ||
  // "Changed it to 19-44-70" names no page.
  (labelled.test(before) && !/^\d+(?:-\d+){2,}$/.test(number) && !isSentToPhone(before)) ||
  isOfPhone.test(number) ||
  (number.length > 4 && isAreaCode.test(before)) ||
  (phoneNumber.test(before) && !isSentToPhone(before)) ||
  // "The combination 4-4-2 or 3-5-2" is one of players.
  (/^\d(?:-\d){2,3}$/.test(number) &&
    (/^\s(?:or|oder|ou?)\s\d/i.test(after) || /\d\s(?:or|oder|ou?)\s$/i.test(before))) ||
  (isHour.test(number) && atHour.test(before)) ||
  (/^\d{1,2}-\d{1,2}$/.test(number) && isOpenFrom.test(before)) ||
  isSized.test(`${before.slice(-6)}0${after.slice(0, 6)}`) ||
  has(otherCode, clauseBefore(before)) ||
  isModel.test(before) ||
  (isNamed.test(before) && !isGerman.test(before))

const isOfPhone = /^(?:\d{3}(?: \d{3}){2}|0\d{1,3}-\d{3,4}-\d{4})$/
/** “(030) 123456”, and not the padlock “(4) 4821” */
const isAreaCode = /\(\+?\d{1,5}\)\s?$/
const clauseBefore = (before: string) => /[^,.;!?，。！？；\n]*$/.exec(before)![0]
/** “My phone number PIN”, “the code sent to my phone number” */
const isSentToPhone = (before: string) => phoneNumber.test(before) && has(codeOrPin, clauseBefore(before))
/** It calls the phone, and opens none: “my phone number is 54321”. */
const phoneNumber =
  /(?:(?:phone|mobile|cell|tel)\.?\s?(?:number|no\.?)|(?:telefon|handy|mobil|telefoon|gsm-?)nummer|n[uúù]m[eé]ro (?:de |di |do |del )?(?:t[eé]l[eéè](?:f|ph)on[eo]|portable|m[oó]vil|cellulare|celular|telem[oó]vel)|numer telefonu|номер\p{L}* телефон\p{L}*|電話番号|携帯番号|전화 ?번호|핸드폰 ?번호|(?:电话|電話|手机|手機)(?:号码?|號碼?))(?!\p{L}{3})[^\d.,;!，。！\n]{0,40}$/iu

/** The sentence ends there, or goes on with anything but what is counted. */
const ends = new RegExp(
  `^["'”“»)]*(?:${saidBehind}|\\s*(?:$|[,;:.!?)…，。；！？–—-]|${goesOn.source}|(?:ge\\p{Ll}+(?:t|en)|\\p{Ll}+[ae]ndo)(?!\\p{L})|\\p{L}{1,4}['’]|(?![元块米张个行字次年号楼平寸度人岁页分秒公件点买户部层兆房克升斤吨万亿条台辆步天月响円個枚階室冊歳回位])\\p{Script=Han}))`,
  'iu',
)
/** A number behind one of these is a time, a price or a page. */
const labelled = new RegExp(
  `${
    words(
      `since, until, till, by, from, for, over, about, under, page, room, flight, level, line, bus, train, spot, row, seat, port, every, count, shows, weighs, wiegt, misst, pesa, pèse, street, seit, bis, ab, im, von, für, nr, zeile, linie, zug,
  zimmer, platz, zeigt, desde, hasta, por, para, habitación, of, depuis, pour, chambre, dal, per, da, stanza, camera, quarto, kamer, 房间, 路, 街`,
      `(?<!暗証番)号|(?<![锁鎖柜箱门]的?)号码|\\p{L}+(?<!geheim)nummer|(?<!(?:card|pin|security) )number|num[eé]ro|número|\\p{L}+(?:straße|strasse)|(?:via|viale|piazza|calle|avenida|plaza|rua|rue|road|avenue)(?: \\p{L}+){1,3}`,
    ).source
  }(?:\\s${tells.source}|[是为])?[\\s:#.]*$`,
  'iu',
)
/** "Handy 4817" */
const isBeside = new RegExp(`${belongings.source}\\s$`, 'iu')
const isOnDoor = new RegExp(`(?:${numbered.source}|flat|wohnung|apartamento|app?art[ae]ment[o]?)\\s$`, 'iu')
const isSized = /\d\s?(?:x|×|by|auf|mal|por|sur|per)\s?\d/iu
/** "FritzBox 7590", "ICE 1074" */
const isModel = /(?<!\p{L})(?:(?!SIM|PIN|PUK|CV[CV])\p{Lu}\p{L}*\p{Lu}\p{L}*)\s$/u
/** "A Papaiz 357", "serrure Vachette 5000", but not "Marta's 5000" */
const isNamed = /(?<=\p{L}\s)(?<!(?:d[eiao]|for|of|na|no)\s)\p{Lu}\p{Ll}+\s$/u
/** There, all nouns are written like names. */
const isGerman =
  /[äöüß]|sch|(?<!\p{L})(?:der|das|de[nm]|mein|bitte|und|ist|ich|im|mit|auf|vom|zum|bei|hab|code)(?!\p{L})/iu
const isHour = /^(?:[01]\d|2[0-3])[0-5]\d$/
const atHour =
  /(?<!\p{L})(?:at|um|à|alle|las|às|om|opens|closes|öffnet|schließt|abre|cierra|ouvre|ferme|apre|chiude|fecha)\s$/iu
/** "Open daily 7-22" */
const isOpenFrom =
  /(?<!\p{L})(?:open|daily|geöffnet|täglich|abiert[oa]|diario|ouverte?|jours|apert[oa]|giorni|abert[oa]|dias)\s$/iu
/** In Spanish, a lock is set "en 1642", too. */
const inYear = /(?:(?<!\p{L})(?:in|nel|anno|jahr)|(?:^|[.:!?]\s*)e[nm])\s$/iu
const sizes = words(
  'wide, width, height, breit, breite, höhe, ancho, ancha, anchura, de large, de haut, largeur, hauteur, largo, larga, larghezza, altezza, largura, altura, 宽, 高',
)
const costs = words(
  `sum, total, rechne, summe, suma, additionne, somma, soma, cost, costs, price, pay, paid, rent, charge, charges, quote, kostet, preis, miete, zahlen, bezahlen, cuesta, precio, alquiler, pagar, coûte, prix, loyer, payer, costa, prezzo,
  affitto, pagare, custa, preço, aluguel, prijs, budget, worth, charged, locksmith, schlüsseldienst, presupuesto, vale, cobró, cerrajero, serrurier, fabbro, cobrou, chaveiro, 师傅, 元, 钱, 卖, 报价, 月租, 预算`,
)
