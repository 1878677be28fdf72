/*
 * Checks when a page counts as waiting for a code that was sent to its user, which button sends
 * that code on, and which questions and labels are about such a code. Pages are built from a text
 * and a list of controls, so that each row shows which words or fields decide.
 */
import { expect, test } from 'vitest'
import { asksForAnother, asksForCode, codeAsked, codeButton } from '#browser/task/code-fields'
import { controls, pageOf } from '#browser/task/judging.fixture'

// The field without a label is accepted because it is the only input on a page whose words already
// ask for a code.
test.each<[string, string[]]>([
  ['Check your e-mail\nWe have sent a 6-digit code to a***@lee.example', ['input:text Code', 'button Verify']],
  ['Enter the verification code from your authenticator app', ['input:tel', 'button Continue']],
  ['Wir haben dir einen Code per SMS geschickt.', ['input:number Bestätigungscode', 'button Weiter']],
  ['Te hemos enviado un código a tu móvil', ['input:text Código', 'button Continuar']],
  ['验证码已发送至您的手机', ['input:text 请输入验证码', 'button 登录']],
])('a code is waited for: %s', (text, names) => {
  const page = pageOf(text, { elements: controls(...names) })
  const asked = codeAsked(page)
  expect(asked).toMatchObject({ fields: [{ i: 0 }], isPayment: false })
  expect(codeButton(page, asked!.fields[0]!)?.i).toBe(1)
})

// Each row fails for its own reason: a promo or dress code is ruled out by its word, the Chinese
// page only offers to send one, and a page without any input is left before its text is read.
test.each<[string, string[]]>([
  ['Have a promo code? Enter the code from the e-mail that we have sent you.', ['input:text Promo code']],
  ['Delivery\nYour postcode', ['input:text Postcode', 'input:text Street']],
  ['获取验证码\n手机号', ['input:tel 手机号', 'input:text 验证码', 'button 获取验证码']],
  ['Code editor\nWrite the code of your function here', ['input:text File name']],
  ['Contact us\nYour message will be sent by e-mail', ['input:text Name', 'input:text Subject']],
  ['We have sent you a code', ['button OK']],
  ['The dress code was sent to all guests', ['input:text Name']],
])('none is: %s', (text, names) => {
  expect(codeAsked(pageOf(text, { elements: controls(...names) }))).toBeNull()
})

// The mark in the markup counts only if the field's label names a code too, which “Miasto”
// doesn't, and if no unmarked field such as “Telefon” stands beside it.
test.each<[string, string[], boolean]>([
  ['Wysłaliśmy 6-cyfrowy kod na adres ann@lee.example.', ['Kod z wiadomości'], true],
  ['E-postana bir doğrulama kodu gönderdik.', ['Doğrulama kodu'], true],
  ['أرسلنا إليك رمزاً', ['رمز التحقق'], true],
  // It is still to be sent.
  ['Zaloguj się kodem', ['Telefon', 'Kod z SMS'], false],
  // Called so to keep the browser from filling it in.
  ['Podaj adres dostawy. Masz kod? Wpisz go w koszyku.', ['Miasto'], false],
])('where the words say nothing to us, the markup tells of a code: %s', (text, names, isAsked) => {
  const fields = controls(...names.map((name) => `input:text ${name}`))
  // Only the last field gets the mark; those before it stay ordinary ones.
  fields.at(-1)!.fill = 'code'
  expect(codeAsked(pageOf(text, { elements: fields })) !== null).toBe(isAsked)
})

test('a code that stands there already is not asked for again', () => {
  const [field] = controls('input:text Code')
  expect(codeAsked(pageOf('We sent you a code', { elements: [{ ...field!, value: '123456' }] }))).toBeNull()
})

test('one box for each sign counts as a field, and a code that pays is told apart', () => {
  // Six boxes, 32 wide and at the same height, fit the rule of four to eight narrow fields in a
  // row. They have no labels, so without that rule no field would be found.
  const boxes = controls(...Array(6).fill('input:tel')).map((box, place) => ({ ...box, x: place * 40, y: 100, w: 32 }))
  const page = pageOf('Confirm your payment\nWe have texted you a code.', {
    elements: boxes,
    headings: ['Confirm your payment'],
  })
  // The line about the code doesn't mention paying; the heading does.
  expect(codeAsked(page)).toMatchObject({ isPayment: true })
  expect(codeAsked(page)!.fields).toHaveLength(6)
})

test.each([
  ['Which code did you receive by e-mail?', true],
  ['Wie lautet der Bestätigungscode?', true],
  ['验证码是多少？', true],
  ['What is your postal code?', false],
  ['Do you have a discount code?', false],
  ['Which colour?', false],
])('“%s” asks for one: %s', (question, isCode) => {
  expect(asksForCode(question)).toBe(isCode)
})

// The whole label has to fit, so “Send” followed by a word such as “money” or “message” is
// refused.
test.each([
  ['Send another code', true],
  ['Resend', true],
  ['Neuen Code anfordern', true],
  ['重新发送验证码', true],
  ['Send message', false],
  ['Send money again', false],
  ['Get the offer', false],
])('“%s” sends another code: %s', (label, isIt) => {
  expect(asksForAnother(label)).toBe(isIt)
})
