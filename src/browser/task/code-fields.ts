import { CODE_MARK } from '#browser/task/code-store'
import { linesOf } from '#browser/task/page-lines'
import type { Snapshot } from '#browser/task/task-record'
import { folded } from '#rules/asks/order-words'
import { plain } from '#rules/pages/site-words'
import type { HeldSending, PageElement } from '#rules/wire/live-view-routes'

/** What a page wants that has sent its user a code. */
export interface CodeAsked {
  /** One, or a box for each sign. */
  fields: PageElement[]
  /** The code pays or transfers something: that is more than a sign-in. */
  isPayment: boolean
}

const code = 'codes?|otp|pin|passcode|codigo|codice'
/** "We have sent you a code", "enter the 6-digit code", in the languages that most users write. */
const told = new RegExp(
  [
    `(?:sent|texted|e-?mailed|gesendet|geschickt|zugesandt|enviado|enviamos|mandado|envoye|inviato)(?![a-z]).{0,80}(?<![a-z])(?:${code})(?![a-z])`,
    `(?<![a-z])(?:${code})(?![a-z]).{0,80}(?:sent|texted|e-?mailed|authenticator|your phone|your inbox|gesendet|geschickt|zugesandt|enviado|enviamos|mandado|envoye|inviato)(?![a-z])`,
    `(?:enter|type|gib|geben sie|introduce|ingresa|escribe|saisissez|entrez|inserisci).{0,30}(?:verification|security|one-time|login|sign-?in|\\d ?-?digit|bestatigungs|sicherheits|einmal|verificacion|seguridad).{0,12}(?:${code})`,
    'codigo de verificacion.{0,40}(?:enviad|mandad)',
    '验证码.{0,20}(?:已|发送|發送)|(?:已|发送|發送).{0,30}(?:验证码|驗證碼)|認証コード.{0,30}送信|인증번호.{0,30}(?:발송|전송)',
  ].join('|'),
)
const named =
  /code|(?<![a-z])(?:otp|pin|2fa)(?![a-z])|codigo|codice|验证码|驗證碼|動態碼|动态码|認証|인증|код|kood|kod|κωδικ|رمز|קוד|รหัส|one-?time|einmal/
/** Codes that nobody was sent. */
const others =
  /promo|coupon|discount|voucher|gift|zip|post(?:al|leit| ?code)|area code|country|vorwahl|referral|invit|product|source|gutschein|rabatt|plz|descuento|cupon|优惠|折扣|邮政|郵遞|bank|sort code|dress|bar ?code|qr|coding/
const paying =
  /pay(?:ment|ing)?(?![a-z])|purchase|transaction|transfer|zahlung|kauf|uberweisung|auftrag|pago|compra|transferencia|paiement|achat|virement|支付|付款|转账|轉帳|交易/

const takesSigns = ({ tag, type = 'text', disabled }: PageElement) =>
  tag === 'input' && /^(?:text|tel|number|search|)$/.test(type) && !disabled
const labelOf = ({ text, ariaLabel = '', placeholder = '' }: PageElement) =>
  folded(`${text} ${ariaLabel} ${placeholder}`)

/** Null where a page wants no code, or somebody has filled it in already, unless that is allowed. */
export function codeAsked(page: Snapshot, isFilled = false): CodeAsked | null {
  const inputs = page.elements.filter(takesSigns)
  // Most pages are done with here, before their text is looked at.
  if (inputs.length === 0) return null
  const { form, lines } = linesOf(page, page.text)
  if (!named.test(form)) return null
  const line = lines.find((one) => named.test(one.form) && told.test(one.form) && !others.test(one.form))
  const boxes = boxesIn(inputs)
  const field = inputs.find((input) => named.test(labelOf(input)) && !others.test(labelOf(input)))
  // In any other language the page's markup says so. Beside a field for the telephone, none was sent yet.
  if (!line && !(field?.fill === 'code' && inputs.every(({ fill, type }) => fill === 'code' || type === 'search')))
    return null
  // A page that asks for nothing else need not say what its field is for.
  const fields = boxes.length > 0 ? boxes : field ? [field] : inputs.length === 1 ? inputs : []
  if (fields.length === 0 || (!isFilled && fields.some(({ value }) => value))) return null
  const isPayment =
    page.walls?.payment || paying.test(line?.form ?? '') || page.headings.some((one) => paying.test(folded(one)))
  return { fields, isPayment }
}

/** “Send code”, and no “Use my voucher code”. */
export const namesCode = (label: string): boolean => named.test(folded(label)) && !others.test(folded(label))

/** Four to eight small fields in a row, each for one sign. */
function boxesIn(inputs: PageElement[]): PageElement[] {
  const [first] = inputs.filter(({ w }) => w < 80)
  const row = inputs.filter(({ w, y }) => w < 80 && Math.abs(y - (first?.y ?? 0)) < 10)
  return row.length >= 4 && row.length <= 8 ? row : []
}

const goesOn =
  /^(?:verify|verify (?:code|now|it'?s me)|confirm|confirm code|continue|next|submit|submit code|sign ?in|log ?in|bestatigen|code bestatigen|prufen|weiter|anmelden|einloggen|verificar|confirmar|continuar|siguiente|entrar|iniciar sesion|verifier|valider|confirmer|continuer|verifica|conferma|continua|accedi|验证|驗證|确认|確認|提交|继续|繼續|下一步|登录|登入|確認する|次へ|확인)$/

/** The button that sends a code on. None where it can't be told from others. */
export function codeButton({ elements }: Snapshot, { y }: PageElement): PageElement | null {
  const found = elements.filter(
    ({ tag, type = '', role, text, disabled }) =>
      (tag === 'button' || role === 'button' || (tag === 'input' && /^(?:submit|button)$/.test(type))) &&
      !disabled &&
      goesOn.test(
        plain(text)
          .replace(/[^\p{L}\p{N}\s']+/gu, '')
          .trim(),
      ),
  )
  const below = found.filter((button) => button.y >= y - 30)
  return below.length === 1 ? below[0]! : null
}

/** The button for whoever has got no code. */
export function asksForAnother(label: string): boolean {
  return /^(?:re-?send|send|get|request)(?: me)?(?: it| the| a| another| new| a new)*(?: sms| e-?mail| code)?(?: again)?$|^(?:neuen )?code (?:erneut |nochmals? |noch einmal )?(?:senden|anfordern|schicken)$|^erneut (?:senden|anfordern)$|^(?:reenviar|volver a enviar)(?: el)?(?: codigo)?$|^(?:重新|再次)(?:发送|發送|获取|獲取)(?:验证码|驗證碼)?$/.test(
    plain(label)
      .replace(/[^\p{L}\p{N}\s-]+/gu, '')
      .trim(),
  )
}

/** What is read of a page is kept, and shown to a model: a code that was typed there is in none of it. */
export function withoutCodes(page: Snapshot, codes: readonly string[] = []): Snapshot {
  if (codes.length === 0) return page
  const hide = (text: string) => hidden(text, codes)
  const elements = page.elements.map((element) => {
    const { value, w } = element
    if (!value) return element
    return { ...element, value: value.length === 1 && w < 80 ? '•' : hide(value) }
  })
  const [framed, behind] = [page.framed, page.behind].map((all) =>
    all?.map(({ host, text }) => ({ host, text: hide(text) })),
  )
  const others = { ...(framed && { framed }), ...(behind && { behind }) }
  return { ...page, text: hide(page.text), title: hide(page.title), elements, ...others }
}

/** The question about what a page wants to send, or has sent, tells its form as it stands, and is kept as well. */
export function askedWithoutCodes<Told extends Pick<HeldSending, 'question' | 'asked' | 'clue'>>(
  told: Told,
  codes: readonly string[] = [],
): Told {
  const { question, asked, clue } = told
  const hide = (text: string) => hidden(text, codes, '…')
  return {
    ...{ ...told, question: hide(question) },
    ...(asked && { asked: { ...asked, lines: asked.lines.map(hide) } }),
    ...(clue && { clue: hide(clue) }),
  }
}
const hidden = (text: string, codes: readonly string[], mark = CODE_MARK) =>
  codes.reduce((left, one) => left.replaceAll(one, mark), text)

/** The planner wants to ask the user for such a code, where the page was not read as asking for one. */
export function asksForCode(question: string): boolean {
  const said = folded(question)
  const isSent =
    /(?:verification|security|sign-?in|login|one-time|sms|2fa|confirmation|bestatigungs|sicherheits|einmal|verificacion|seguridad).{0,12}(?:code|codigo|pin)|(?<![a-z])(?:code|codigo)(?![a-z]).{0,60}(?:sent|received|phone|e-?mail|sms|inbox|geschickt|gesendet|erhalten|bekommen|handy|enviado|recibido|movil|correo)|验证码|驗證碼/.test(
      said,
    )
  return isSent && !others.test(said)
}
