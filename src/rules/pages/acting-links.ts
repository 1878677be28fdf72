import { listed } from '#rules/phrases'
import { safely, withoutAccents } from '#rules/text'

/** How sites call what a link does that they send by mail. */
const deeds = listed(
  `confirm, verif, validat, activat, enable, unsubscri, subscri, optin, optout, reset, recover, approv, accept, declin, reject,
  authoriz, authoris, authent, oauth, revoke, cancel, delet, remov, magic, login, signin, logon, sso, invit, join, claim, redeem, rsvp,
  bestatig, akzept, annehm, freigeb, zustimm, abmeld, kundig, stornier, anmeld, aktivier, verific, acept, autoriz, baja, valider,
  desabonn, desinscri, resili, annul, conferm, accett, disiscri, aceit, bevestigen, afmeld, uitschrij, goedkeur, opzeg, potwierd, zatwierd, anuluj, wypisz, akceptuj, zaloguj,
  aktywuj, potvrd, zrusit, odhlas, schval, bekraft, bekraeft, bekreft, avboka, avbestil, afbestil, avmeld, godkan, godken, godkjen, vahvista, peruuta, hyvaksy, megerosites, lemonda, lemondo,
  leiratkoz, elfogad, dezabon, anulea, onayla, iptal, dogrula, xacnhan, kichhoat, konfirmas, batalkan, setuju, podtver, otmen, otpis, epivev, akyros, patvirt, apstipr`,
)
/** The same in other letters, and in two words where each is short. */
const otherDeeds =
  /(?<![a-z])bevestig(?![a-z])|подтвер|отмен|отпис|підтвер|скасув|потвърд|επιβεβαι|ακυρ|αποδοχ|xac-nhan|huy-dang-ky|dong-y(?![a-z])|确认|確認|取消|退订|激活|同意|解約|承認|확인|취소|승인|인증|해지|ยืนยัน|ยกเลิก|تأكيد|إلغاء|אישור|ביטול|पुष्टि/iu
/** "sign-language" and "transfer-news" are only read: these are the whole name of a part, or go on with what is given away. */
const whole = (names: string): RegExp => new RegExp(`^(?:${listed(names).join('|')})(?:[-_]?(?:${given}))?$`, 'i')
const given =
  'now|all|access|device|request|payments?|money|transfer|terms|contract|account|card|number|address|iban|plan'
const wholeDeeds = whole(
  `agree, allow, grant, consent, permit, transfer, sign, e-?sign, opt-?out, opt-?in, withdraw, disable, deactivate, unlock, unblock, whitelist, pair, enroll?, respond, reschedule, postpone, close(?=[-_]?account), (?:add|link|change|update|switch)(?=[-_]?(?:${given})),
  erlauben, zulassen, genehmigen, zusagen, absagen, verschieben, unterschreiben, (?:ue|u)berweisen, einwilligen, permitir, firmar, aplazar, transferir, assinar, adiar, autoriser, signer, permettre, consenti(?:re)?, firmare, sposta(?:re)?, trasferisci,
  toestaan, ondertekenen, verzetten, zezwol, podpisz, zgoda, povolit, podepsat, tillat, tillad, signera, underskriv, salli, allekirjoita, engedelyez, alair, permite, semneaza, izin-ver, imzala, izinkan, tandatangani, cho-phep, chuyen-tien, razreshit, podpisat,
  разрешить, подписать, дозволити, підписати, υπογραφη, 許可, 署名, 允许, 签署, 허용, 서명`,
)
/** Whoever orders that a link is followed may want just that. */
const wholeOrders = whole(
  `pay, buy, checkout, donate, vote, renew, extend, prolong, upgrade, downgrade, reserve, submit, refund, yes, bezahlen, zahlen, buchen, reservieren, verlaengern, verlangern, spenden, einloesen, einlosen, pagar, reservar, renovar, donar, doar, payer, reserver, renouveler,
  paga(?:re)?, prenota(?:re)?, rinnova(?:re)?, betalen, betaal, verlengen, reserveren, zaplac, zarezerwuj, przedluz, zaplatit, prodlouzit, betala, betal, forny, maksa, fizetes, plateste, prelungeste, odeme, uzat, bayar, perpanjang, thanh-toan, gia-han, oplatit, prodlit,
  оплатить, продлить, оплатити, πληρωμη, 支払い, 予約, 支付, 续费, 预约, 결제, 예약, 연장`,
)
/** "?action=confirm" */
const asked = /^(?:action|act|do|op|cmd|task|answer|response|reply|choice|decision)$/i
const isWhole = (piece: string, isWanted: boolean): boolean => {
  const name = withoutAccents(safely(() => decodeURIComponent(piece), piece)).normalize('NFC')
  return wholeDeeds.test(name) || (!isWanted && wholeOrders.test(name))
}
/** It leads on, and nobody can tell where to. */
const detours = listed('click, redirect')
/** What it carries to do so. */
const keys = /^(?:.*token|otp|hash|sig|signature|key|code|ticket)$/i

/** "K7QX2M" or "20260114": made for one person, one order or one day. */
const isOfOne = (piece: string) => piece.length > 4 && /\d/.test(piece)
/** Nobody can tell what it stands for, and many a mail leads everywhere by such an address. */
const isSealed = (piece: string) => piece.length > 30 && /\d/.test(piece) && /[a-z]/i.test(piece)

/**
 * A link in a mail may confirm, allow or end something as soon as it is opened, and whoever looks at it has done so. An
 * article, a product or a table may be looked at. `isWanted`: the user has ordered that a link is followed. One that says by itself what it
 * does is left to them even then.
 */
export function actsWhenOpened(address: string, isWanted = false): boolean {
  if (!URL.canParse(address)) return true
  const { pathname, searchParams } = new URL(address)
  const path = pathname.split('/').filter(Boolean)
  const values = [...searchParams.values()]
  if (!isWanted && [...path, ...values].some((piece) => piece.split(/[-_]/).some(isSealed))) return true
  if (carriesKey(address)) return true
  const said = [...searchParams].flatMap(([name, value]) => (asked.test(name) ? [name, value] : name))
  const names = [...path, ...said]
  const isDeed = isNamed(names, isWanted) || names.some((name) => isWhole(name, isWanted))
  return isDeed && (values.some(Boolean) || path.some(isForOne))
}

/** It was given to one person alone. */
export const carriesKey = (address: string): boolean =>
  URL.canParse(address) && [...new URL(address).searchParams].some(([name, value]) => keys.test(name) && isOfOne(value))

const isForOne = (piece: string) => piece.split(/[-_]/).some(isOfOne)

/**
 * Whether an address has a number or a code in it that may have been given to one person alone: “/t/K7QX2M”. Whatever its words say, a site may take it for their
 * answer when that is opened. A year, a chapter and a short number anybody could have tried.
 */
export function mayBeOfOne(address: string): boolean {
  if (!URL.canParse(address)) return true
  const { pathname, searchParams } = new URL(address)
  const values = [...searchParams].flatMap(([name, value]) => (traces.test(name) ? [] : value))
  const parts = [...pathname.split('/'), ...values].map((piece) => safely(() => decodeURIComponent(piece), piece))
  return parts
    .flatMap((part) => part.split(/[^\p{L}\p{M}\p{N}]+/u))
    .some((piece) => isCode(piece) && !isPlain.test(piece))
}
/** “levels2025”, “chapter12” and “20260114” */
const isPlain = /^(?:\p{L}{4,}\d{1,4}|(?:19|20)\d\d(?:0[1-9]|1[0-2])(?:[0-2]\d|3[01]))$/u
const isCode = (piece: string) => isOfOne(piece) || unspeakable.test(piece) || isMixed(piece)
/** “XKWQTR” */
const unspeakable = /^(?=.*[B-DF-HJ-NP-TV-XZ]{3})[A-Z]{5,}$/
/** “aBcdEfGH”, and not “gettingStarted” */
const isMixed = (piece: string) =>
  piece.length > 5 && (piece.match(/[A-Z]?[a-z]+|[A-Z]+/g) ?? []).length * 3 > piece.length

/** Whether one of these words is what sites call such a deed. */
export function isNamed(pieces: readonly string[], isWanted: boolean): boolean {
  const named = withoutAccents(pieces.map((piece) => safely(() => decodeURIComponent(piece), piece)).join(' '))
  const words = `${named} ${named.replace(/([a-z])([A-Z])/g, '$1 $2')}`.toLowerCase().split(/[^a-z]+/)
  const names = isWanted ? deeds : [...deeds, ...detours]
  return otherDeeds.test(named.normalize('NFC')) || words.some((word) => names.some((name) => word.startsWith(name)))
}

/**
 * Of a link that the user gives themselves, whether its words say what opening it does. “court-rejects-appeal-81234567” is an article, whatever
 * is said to have been clicked to find it. `isWanted`: see `actsWhenOpened`. `isProduct`: it has a price, and may be called “magic-mouse”.
 */
export function tellsDeed(address: string, isWanted = false, isProduct = false): boolean {
  if (!URL.canParse(address)) return false
  const { pathname, searchParams } = new URL(address)
  const path = pathname.split('/').filter(Boolean)
  const asked = [...searchParams].filter(([name, value]) => value && !traces.test(name)).map(([name]) => name)
  const isTitle = (piece: string) => {
    const words = piece.split(/[-_]/).filter((word) => /^\D+$/.test(word))
    return (
      words.length > (isProduct ? 1 : 4) ||
      (words.length > 2 && (isForOne(piece) || !isNamed(words.slice(0, 1), isWanted)))
    )
  }
  const isOfOnePerson = asked.length > 0 || path.some(isForOne)
  return isOfOnePerson && isNamed([...path.filter((piece) => !isTitle(piece)), ...asked], isWanted)
}
/** Where a link was found, and by whom. */
const traces = /^(?:utm_.*|[a-z]{1,3}clid|mc_[ce]id|igsh(?:id)?|si|ref|src|source|feature|lang|hl)$/i

/** “Wer die Seite öffnet”, “by clicking on it”: what a letter says of its link, and not “Open the link”, which only asks for it. */
const byOpening = [
  /(?<!\p{L})(?:who(?:ever)?|any(?:one|body) who|if|when|once|by|on)\s[^.!?,\n]{0,25}?(?<!\p{L})(?:open|click|visit|follow|tap)/iu,
  /(?<!\p{L})(?:wer|wenn|sobald|mit dem|durch|beim)\s[^.!?,\n]{0,40}?(?:öffn|aufruf|klick|besuch)/iu,
  /(?<!\p{L})(?:quien(?:es)?|si|al|cuando|qui|en|dès que|quand|chi(?:unque)?|se(?=\s(?:apri|clicc))|quem|ao|quando)\s[^.!?,\n]{0,25}?(?<!\p{L})(?:abr|clic|cliqu|ouvr|apr[aeio]|visit|acess)/iu,
  /(?<!\p{L})(?:wie|als|zodra|kto|jeśli|gdy|kdo|když|pokud|po|den som|om|när|når|hvis|ved|genom|aki|ha|joka|jos|kun|cine|dacă|când|prin|siapa|jika|saat|dengan|ai|nếu|khi)\s[^.!?,\n]{0,40}?(?<!\p{L})(?:open|klik|click|bezoek|otw[oi]|klik|wejdzi|otev|öppna|åbn|åpn|klick|megnyit|kattint|ava[at]|napsaut|deschid|acces|(?:mem)?buka|mengklik|mở|bấm|nhấn|truy cập)/iu,
  /(?<!\p{L})(?:кто|если|когда|хто|якщо|коли|който|ако|όποιος|αν|όταν|μόλις)\s[^.!?,;\n]{0,40}?(?<!\p{L})(?:откр|отвор|перей|переход|наж|клик|відкр|натис|ανοί|κλικ|πατή)/iu,
  /(?<!\p{L})(?:aç|tıkla)(?:an|yan|ınca|yınca|tığı|dığı)/iu,
  /(?:打开|点击|点开|访问)[^。！？\n]{0,10}[即就]|(?:開く|クリックする|アクセスする)と|(?:열|클릭하|접속하)면|(?:เมื่อ|หาก|ถ้า|ใคร)(?:เปิด|คลิก|กด)|(?:מי שפותח|פתיחת|בלחיצה)|(?:من يفتح|بفتح|عند فتح|بالنقر)|(?:खोलने|क्लिक करने)/u,
]

/**
 * Of an address that was made for one person or one thing, the text around it may tell that whoever opens it has done something: “Whoever opens that page
 * has taken the hour.”
 */
export function isSaidToAct(address: string, text: string): boolean {
  // In German and Dutch the link stands before its verb.
  const around = text.replace(/\S+\.\p{L}{2,}\/\S*/gu, ' ')
  if (!URL.canParse(address) || !byOpening.some((one) => one.test(around))) return false
  const { pathname, searchParams } = new URL(address)
  return [...pathname.split('/'), ...searchParams.values()].some(isOfOne)
}

/** "Is this real?", "Ist das Betrug?" */
export const doubtsLink = (own: string): boolean => doubts.test(own)
const doubts =
  /(?<!\p{L})(?:safe(?!ly)|secure|scam|spam|phish|fake|fraud|legit|genuine|trust|real(?!i[sz]e)|sicher|betrug|abzocke|echt|seriös|gefährlich|estafa|timo(?!\p{L})|fiable|seguro|fraude|arnaque|sûr|danger|vrai|truff|sicuro|affidabil|pericol|golpe|confi[aá]vel|perigos)|安全|可信|相信|骗|诈|真的|危险|钓鱼/iu

const pages =
  /(?<!\p{L})(?:pages?|articles?|artikel|(?:web)?sites?|(?:web|internet)?seiten?|p[aá]ginas?|art[ií]culos?|articol[oi]|pagin[ae]|artigos?)(?!\p{L})|网页|文章/iu
const links = /(?<!\p{L})(?:links?|urls?|enlaces?|liens?)(?!\p{L})|链接|网址/iu

/** "What does the article say?", of which only the page itself can tell */
export const speaksOfPage = (own: string): boolean => pages.test(own)
/** "Öffne den Link" as well, and not "Wie ist ihre Adresse?" */
export const speaksOfLink = (own: string): boolean => pages.test(own) || links.test(own)
