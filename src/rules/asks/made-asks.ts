/*
 * Reads a message with regular expressions and returns a finished order, or null as soon as
 * something is left open. A QR code is tried before a password, and its content must be something
 * that can be encoded word for word. A picture of code has its own entry, which takes the order
 * apart from the text that holds the fence.
 */
import { oneLine, textOf } from '#rules/text'

/** What is made on the device at once, with all that it takes. */
export type MadeAsk =
  | { intent: 'qr_code'; content: string }
  | { intent: 'carbon_image'; code: string }
  | { intent: 'password_gen'; length: number; symbols: boolean; numbers: boolean }

/**
 * Every piece here is optional, so this also matches nothing at all; the patterns built on it must
 * demand their own key word.
 */
const please =
  String.raw`^(?:(?:please|bitte|por favor|can you|could you|kannst du|puedes|i need|ich brauche|necesito)\s+)*` +
  String.raw`(?:(?:make|create|generate|give|show|mach|mache|erstelle?|generiere?|gib|zeig|crea|genera|haz(?:me)?|dame|crée|génère|fais)\s+)?(?:(?:me|mir|moi|us|uns|bitte)\s+)*`
const qr = '(?:qr[- ]?code|qr|código qr|code qr)'

const qrAsks = [
  new RegExp(
    `${please}(?:an?|the|eine?n?|un|una)?\\s*${qr}\\s*(?:for|of|with|from|to|that says|für|mit|aus|von|para|de|con|pour|avec|:)\\s*(.+)$`,
    'i',
  ),
  /^(?:please\s+)?(?:turn|make|convert)\s+(.+?)\s+into\s+an?\s+qr[- ]?code$/i,
  /^(?:生成|制作|做)(?:一个|个)?二维码[：:，\s]*(.+)$/,
]
/** "My wifi" and "our website" tell what it's for, not what it is to say. */
const itself =
  /https?:\/\/|^www\.|^[\w.+-]+@[\w-]+\.\w|^\+?[\d\s()/-]{6,}$|^["'“„«].+["'”“»]$|^(?:[a-z\d-]+\.)+[a-z]{2,}(?:\/\S*)?$|^WIFI:/i

const passwordAsk = new RegExp(
  `${please}(?:an?|eine?n?|una?|un)?\\s*(?:(?:new|strong|secure|random|safe|good|neues?|starkes?|sicheres?|zufälliges?|nueva|segura|nouveau|sûr)[\\s,]+(?:and\\s+|und\\s+)?)*(?:password|passwort|contraseña|mot de passe|密码)(?:\\s+(?:nueva|segura))*(?:\\s+(?:with|of|mit|con|de|avec)\\s+(\\d{1,4})\\s+(?:characters|letters|signs|zeichen|buchstaben|caracteres|caractères))?(?:[\\s,]+(?:and\\s+|und\\s+|y\\s+)?(?:without|with no|ohne|sin|sans)\\s+(symbols|special characters|sonderzeichen|símbolos|symboles|numbers|digits|zahlen|ziffern|números))?$`,
  'i',
)
/**
 * The password pattern alone would accept the bare word "password", since all before it is
 * optional. This asks for an ordering or describing word at the start.
 */
const orders =
  /^(?:new|random|strong|neues|make|create|generate|give|mach|erstell|generier|gib|crea|genera|haz|dame|crée|génère|fais|i need|ich brauche|necesito|please|bitte|por favor|can you|could you|kannst du|puedes)/i

const pictureOfCode =
  /^(?:please\s+|bitte\s+|por favor\s+)?(?:can you\s+|kannst du\s+|puedes\s+)?(?:draw|show|make|turn|render|give me|convert|zeichne|mach|mache|zeig|convierte|muestra|haz)\s+(?:mir\s+)?(?:this|the|my|it|diesen|den|das|este|esto|el)?(?:\s*(?:code|snippet|código))?\s*(?:as|into|in|als|como|en)\s+(?:an?\s+|ein\s+|una\s+)?(?:image|picture|png|bild|imagen)[\s:.!?]*$/i

/** Code in a fence, with an order to make a picture of it around it. */
export function codePicture(text: string, own: string): MadeAsk | null {
  // Only the first fence counts, and one with nothing but blanks in it gives null.
  const [, code = ''] = /```[^\n`]*\n([\s\S]*?)```/.exec(textOf(text)) ?? []
  return code.trim() && pictureOfCode.test(oneLine(own)) ? { intent: 'carbon_image', code } : null
}

/** An order for a QR code or a password whose words leave nothing open. */
export function madeAsk(text: string): MadeAsk | null {
  const message = oneLine(textOf(text))
  const words = message.replace(/[\s?.!。]+$/, '')
  if (!words || words.length > 2100) return null
  // The patterns stand for different word orders; the first that catches any text wins, even if
  // that text is then refused below.
  const said = qrAsks.map((pattern) => pattern.exec(words)?.[1]?.trim()).find(Boolean)
  // Quotes around the whole content are dropped: "Dinner at six" in quotes is encoded without
  // them.
  if (said && itself.test(said)) return { intent: 'qr_code', content: said.replace(/^["'“„«](.+)["'”“»]$/, '$1') }
  // The defaults step in when a group did not take part in the match, so an order without a number
  // gets 16 characters.
  const [found, length = '16', without = ''] = (orders.test(words) && passwordAsk.exec(words)) || []
  if (!found) return null
  // "Ohne Sonderzeichen" leaves this false, which turns symbols off and keeps numbers; "without
  // digits" does the reverse. A length of 3 is raised to 4, and 9999 is cut to 4096.
  const isAboutNumbers = /number|digit|zahl|ziffer|número/i.test(without)
  return {
    intent: 'password_gen',
    length: Math.min(4096, Math.max(4, Number(length))),
    symbols: !without || isAboutNumbers,
    numbers: !isAboutNumbers,
  }
}
