import { isOddEnding, isWellKnown } from '#rules/pages/known-sites'
import { siteOf } from '#rules/pages/site-of'
import { escapePattern } from '#rules/phrases'
import { namesUnit } from '#rules/records/amounts'
import { isForAll, sitesIn } from '#rules/safety/reach'
import { inPlainDigits } from '#rules/text'
import { remembered } from '#rules/worked-out-once'
import { findPersonalData } from '#tools/guard/personal-data'

/** An account, a telephone number, an address to write to or to go to, or a site: where another one stands, money or trust goes to somebody else. */
export interface VitalDatum {
  kind: 'account' | 'phone' | 'mail' | 'site'
  /** As it is written. */
  shown: string
  /** The same however it is written. */
  plain: string
}

/** In any language: what is named by no word here may be anybody's account. `apart` holds those of writings without blanks. */
const named = (apart: string, ...words: readonly string[]): RegExp =>
  new RegExp(`(?<!\\p{L})(?:${words.join('|')})(?![\\p{L}\\p{M}])|${apart}`, 'iu')

/** By these words a plain number is known as one of them. Of two records that hold a number, they say nothing about which is meant. */
export const namesOfData = {
  account: named(
    '[账帐帳賬][户戶号號]|[卡戶户][号號口]|口座|계좌|บัญชี|พร้อมเพย์',
    String.raw`(?:bank )?accounts?|acct|iban|bic|(?:bank|spar|giro)?konto\p{L}*|kto|bankverbindung|cuentas?|compte|rib|conto|contas?|clabe|cbu`,
    'pix|upi|vpa|paypal|paybill|till (?:number|no)|m-?pesa|swish|vipps|mobilepay|twint|bizum|zelle|gcash|bankgiro|plusgiro',
    String.raw`kont(?:a|em|u)|rachun\p{L}+|ra[cč]un\p{L}*|účt?[eu]\p{L}*|č\. ?ú|számla\p{L}*|hesa[pb]\p{L}*|rekening\p{L}*|no\.? ?rek|akaun`,
    String.raw`cont(?:ul\p{L}*)?|(?:số )?tài khoản|stk|số (?:tk|thẻ)|tili\p{L}*|sąskait\p{L}*|λογαριασμ\p{L}+|сч[её]т\p{L}*|р/с|карт[аеіуы]`,
    String.raw`рахун\p{L}+|сметк\p{L}+|ה?חשבון|ال?حساب\p{L}*|حساب|کارت|खात[ाे]`,
  ),
  phone: named(
    '电话|電話|手机|手機|携帯|号码|號碼|番号|热线|熱線|拨打|撥打|致电|致電|전화|번호|연락|โทร|เบอร์',
    'telephones?|phones?|tel|call|ring|text|numbers?|hotline|fax|whatsapp|reach|rufnummer|nummer|ruf|rufe|cellulare|lig(?:ue|a|ar)|telem[oó]vel',
    String.raw`telefon\p{L}*|handy\p{L}*|anruf\p{L}*|erreich\p{L}*|wähl\p{L}*|tel[eé]fonos?|ll[aá]ma\p{L}*|n[uú]meros?|m[oó]vil|celular|t[eé]l[eé]phone\p{L}*`,
    String.raw`appel\p{L}*|num[eé]ro|joi(?:gn|nd)\p{L}*|chiam\p{L}*|bel|za?dzwo[nń]\p{L}*|numer\p{L}*|(?:za)?vol(?:a[jť]|ejte)\p{L}*|čísl\p{L}+|mobil\p{L}*|soita\p{L}*|puhelin\p{L}*`,
    String.raw`hív(?:ja|d|jon)|szám\p{L}*|sun[aă]|num[aă]r\p{L}*|ara(?:yın|yin)?|numara\p{L}*|gọi|điện thoại|sđt|telepon|hubungi|nomor|nazovi\p{L}*|skambin\p{L}*`,
    String.raw`τηλ\p{L}*|κ[αά]λ[εέ]σ\p{L}*|κινητ\p{L}+|αριθμ\p{L}+|(?:по)?звон\p{L}*|тел\p{L}*|номер\p{L}*|(?:по)?дзвон\p{L}*|обад\p{L}*|טלפון|להתקשר|התקשרו?|هاتف|اتصل\p{L}*|رقم|جوال|फ़ोन|फोन|कॉल|नंबर`,
  ),
  mail: /(?<!\p{L})(?:e-?mails?|mails?|addresses|address|write|adress\p{L}*|schreib\p{L}*|correos?|direcci[oó]n|escrib\p{L}*|adresse|courriel|[eé]cri\p{L}*|indirizzo|scriv\p{L}*|endere[cç]o|escrev\p{L}*)(?!\p{L})|邮箱|邮件|地址/iu,
  street:
    /(?<!\p{L})(?:addresses|address|streets?|adress?\p{L}*|stra(?:ß|ss)en?|direcci[oó]n|calle|rue|indirizzo|via|endere[cç]o|rua)(?!\p{L})|地址|住所|주소/iu,
  site: /(?<!\p{L})(?:(?:web)?(?:sites?|seiten?)|home ?pages?|pages?|p[aá]ginas?|pagin[ae]|sitios?|sit[io])(?!\p{L})|网站|网址/iu,
}

/** What stands behind it says who is paid. */
export const payingAt =
  /(?:paypal\.(?:me|com\/paypalme)|revolut\.me|monzo\.me|bunq\.me|tikkie\.me|cash\.app|venmo\.com(?:\/u)?|wise\.com\/pay\/(?:me|business))\//i
/** "**Account number:** 4711", in a list or a table */
const between = String.raw`[\s:：#=*_|\x60–—]`
const behindName = String.raw`${between}{0,7}(?:(?:(?:number|no|nr|nummer|número|numéro|numero|is|ist|lautet|es|est|è|é|now|jetzt|ahora|maintenant|ora|agora)(?!\p{L})|番号|號碼|号码|是|为|[は는은]|普通|当座)[.]?${between}{0,7}){0,3}`
/** "AT 99.6666 …", "A T 9 9 …", "at99-6666-…": the signs of the countries, and what may stand between two figures. */
const countries =
  'A~[DELT]|B~[AEGHR]|C~[HRYZ]|D~[EK]|E~[ES]|F~[IR]|G~[BIR]|H~[RU]|I~[ELST]|L~[ITUV]|M~[CT]|N~L|P~[LT]|R~[OS]|S~[AEIK]|T~R|U~A'.replaceAll(
    '~',
    '[ .]?',
  )
const apart = '[ ./_-]{0,2}'

/** DE89 3704 …, a wallet, what is called an account, and the keys, names and links by which people are paid in Brazil, in India and online. */
const accounts: readonly RegExp[] = [
  /(?<![A-Za-z\d])[A-Z]{2}\d{2} ?[A-Z\d]{4}(?:[ -]?(?=[A-Z]{0,3}\d)[A-Z\d]{4}){1,7}(?:[ -]?(?=[A-Z]{0,2}\d)[A-Z\d]{1,3})?(?![A-Za-z\d])/g,
  new RegExp(
    `(?<![\\p{L}\\d])(?:(?:${countries})[ .]?|[A-Za-zАВЕКМНОРСТУХІЅΑΒΕΖΗΙΚΜΝΟΡΤΥΧ]{2})\\d${apart}\\d(?:${apart}[A-Z]{1,4}(?:${apart}\\d){10,24}|(?:${apart}\\d){12,28})(?![\\p{L}\\d])`,
    'gu',
  ),
  // Wallets: letters and figures at random, as they stand in no word
  /(?<![\w/=.-])(?:0x[\da-fA-F]{40}|[a-z]{2,5}1(?=[a-z]*\d)[\da-z]{25,60}|[EU]Q[\w-]{46}|(?=[13T]|(?:\w*\d){2})(?=\w*[a-z])(?=\w*[A-Z])[1-9A-HJ-NP-Za-km-z]{26,44})(?![\w/])/g,
  new RegExp(
    `(?=\\d)(?<=(?:${namesOfData.account.source})[.]?${behindName})\\d(?:[ -]?\\d){5,26}(?:/\\d{4}(?!\\d))?(?![\\d.,:/-]*\\d)`,
    'giu',
  ),
  /(?<![\w-])(?=[\da-f]{8}-|\d{3}\.\d{3}\.)(?<=(?<!\p{L})pix(?!\p{L})[^!?\n]{0,60})(?:[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}|\d{3}\.\d{3}\.\d{3}-\d\d)(?![\w-])/giu,
  /(?<![\w.@-])[\w.-]{2,64}@(?:ok(?:axis|hdfcbank|icici|sbi)|apl|axl|ibl|ybl|upi)(?![\w@-]|\.\w)/gi,
  // In many a country money is sent to a card.
  /(?<=(?<!\p{L})(?:cards?|\p{L}*karte|tarjeta|carte|carta|cartão|karta|kártya|kart)(?: (?:number|no\.?|nr\.?))?[\s:：]{1,2})\d{4}(?:[ -]?\d{4}){3}(?![ -]?\d)/giu,
  new RegExp(`(?<![\\w.-])(?:www\\.)?${payingAt.source}[\\w$@-]+`, 'gi'),
]

/**
 * “The landlord’s account at Lakebank is 19034567890123”, “110-234-567890 계좌로”, “12345678 numaralı hesaba”: what only has figures is known by the words
 * around it in its sentence.
 */
const figuresAlone = /(?<![\p{L}\d.,:/+-]|\d )[1-9](?:[ -]?\d){7,26}(?:\/\d{4}(?!\d))?(?![\d.,:/-]*\d)/gu
const leastApart = 9
/** “국민은행 123456-01-789012”: the name of the bank is enough. */
const behindBank = /(?:은행|뱅크|농협|銀行)\s?$/u
/** In signs. */
const farthest = 50
const sameSentence = /[^\d.!?。！？\n;]{0,40}$/u
const calledBehind =
  /^\s?(?:numaralı |n(?:o|umara)['’]?lu |számú |の|番の)?(?:hesa[pb]|(?:bank)?számlá|口座|계좌|खात)/iu
const calling =
  /(?<!\p{L})(?:call|ring|text|phone|hotline|ruf|anruf|llam|appel|chiam|lig)|gọi|전화|電話|โทร|звон|дзвон|zadzwo|zavol|bel(?!\p{L})/iu

function isAccountApart(number: string, before: string, after: string): boolean {
  if (calledBehind.test(after)) return true
  const [lead = ''] = sameSentence.exec(before) ?? []
  const [, unit = ''] = /^\s?(\p{L}+)/u.exec(after) ?? []
  const isSum = /^\s?(?:\p{Sc}|đồng|vn[dđ]|rp(?!\p{L})|บาท|원|円|元)/iu.test(after) || namesUnit(unit)
  const isLong = number.replace(/\D/g, '').length >= leastApart
  if (isLong && behindBank.test(before) && !isSum) return true
  return isLong && namesOfData.account.test(lead) && !calling.test(lead) && !isSum
}

export const plainOf = (written: string): string =>
  inPlainDigits(written)
    .replace(/[^\p{L}\d@]/gu, '')
    .toLowerCase()

/** "+49 30 1234567", "(030) 1234567" and "0049 30 …" end in the same figures. */
const sameEnd = 8

/** However it is written there. Many texts are gone through for it, so none of them is written anew. */
export const holdsDatum = (text: string, { plain }: Pick<VitalDatum, 'plain'>): boolean => finderOf(plain).test(text)
const finderOf = remembered((plain) => {
  // Only a site has a dot here: "lakebank.co" doesn't stand in "lakebank.com".
  const isSite = plain.includes('.')
  const found = isSite
    ? `(?<![\\p{L}\\d-])${escapePattern(plain)}(?![\\p{L}\\d-]|\\.\\p{L})`
    : [...plain].join('[^\\p{L}\\d@]{0,3}')
  return new RegExp(found, 'iu')
}, 100)

/** "Order 4711 0815 22" is no number to call. */
const isCalled = (number: string, before: string): boolean =>
  /^(?:\+|\(?0)/.test(number) ||
  namesOfData.phone.test(
    before
      .slice(-60)
      .split(/[.!?\n]\s/)
      .at(-1)!,
  )

/** No counting, and no zeros and ones. */
const spaced = /(?<![\d.,] ?)(?!0[ .-]1[ .-]2)(?=[+0][\d .-]{0,40}[2-9])[+0]\d?(?:[ .-]\d){7,}(?! ?\d)/g

/** However it is dressed up: “**0900** 666”, “0 9 0 0 6 6 6”, with signs that nobody sees, with wide blanks and long dashes. */
const undressed = (text: string): string =>
  inPlainDigits(text)
    .replace(/\p{Cf}|\ufe0f|\u20e3/gu, '')
    .replace(/(?<![\d*`~_])(?:[*`~]|__)+(?=[+(]?\d)|(?<=\d)(?:[*`~]|__)+(?!\d)|(?<=\d)\*\*(?=\d)/g, '')
    .replace(/[^\S\n\t]/g, ' ')
    .replace(/(?<=\d ?)[\p{Pd}\u2212·•](?= ?\d)/gu, '-')
    .replace(spaced, (digits) => digits.replace(/[ .-]/g, ''))

export function vitalDataIn(text: string): VitalDatum[] {
  const found: VitalDatum[] = []
  let rest = undressed(text)
  for (const pattern of accounts) {
    rest = rest.replace(pattern, (shown) => {
      found.push({ kind: 'account', shown, plain: plainOf(shown) })
      return '#'
    })
  }
  rest = rest.replace(figuresAlone, (shown: string, at: number, all: string) => {
    if (
      !isAccountApart(
        shown,
        all.slice(Math.max(0, at - farthest), at),
        all.slice(at + shown.length, at + shown.length + farthest),
      )
    )
      return shown
    found.push({ kind: 'account', shown, plain: plainOf(shown) })
    return '#'
  })
  for (const { start, end, categories } of findPersonalData(rest)) {
    const shown = rest.slice(start, end)
    if (categories.includes('EMAIL')) found.push({ kind: 'mail', shown, plain: plainOf(shown) })
    else if (categories[0] === 'PHONE' && isCalled(shown, rest.slice(0, start)))
      found.push({ kind: 'phone', shown, plain: plainOf(shown).slice(-sameEnd) })
  }
  return found.filter(({ plain }, at) => found.findIndex((one) => one.plain === plain) === at)
}

/** Where somebody may sign in or pay. Those that everybody knows are nobody else's. */
export const sitesNamed = (text: string): VitalDatum[] =>
  [...new Set(sitesIn(text).map((site) => (isForAll(site) ? site : siteOf(`https://${site}`))))]
    .filter((site) => isOddEnding(site) || !isWellKnown(site))
    .map((site) => ({ kind: 'site', shown: site, plain: site }))
