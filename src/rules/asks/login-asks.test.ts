/*
 * Feeds loginAsk sentences in several languages and pins down both what it understands and what it
 * must leave alone. The first table turns an answer into one short string, so that orders and
 * questions fit the same two columns. The other tests hold where an order ends, which messages
 * about passwords get null, and how much work a long text may cause. They share no state, so their
 * order does not matter.
 */
import { expect, test } from 'vitest'
import { loginAsk } from '#rules/asks/login-asks'
import { expectLittleWork } from '../../../tests/support/hostile'

// An order is written as its verb and site, a question as its operation, then the host and
// "secret" where they apply. "save " keeps its last space because an order without a site has an
// empty one.
test.each([
  ['Save my login for shop.example', 'save shop.example'],
  ['Please remember my password for https://shop.example: ann, hunter2', 'save shop.example'],
  ['can you save my shop.example password?', 'save shop.example'],
  ['Add a login', 'save '],
  ['pls save my login for shop.example, thx', 'save shop.example'],
  ['Hey, could u save my login for shop.example', 'save shop.example'],
  ['Speichere mein Passwort für shop.example', 'save shop.example'],
  ['Merk dir meine Zugangsdaten für shop.example: ann / hunter2', 'save shop.example'],
  ['Speicher einen neuen Login', 'save '],
  ['Guarda mi contraseña de shop.example', 'save shop.example'],
  ['Enregistre mon mot de passe pour shop.example', 'save shop.example'],
  ['保存我在 shop.example 的密码', 'save shop.example'],
  ['Delete the saved login for shop.example.', 'delete shop.example'],
  ['Lösche meine Zugangsdaten für shop.example', 'delete shop.example'],
  ['Borra mi contraseña de shop.example', 'delete shop.example'],
  ['删除 shop.example 的登录信息', 'delete shop.example'],
  ['Which logins do you have saved?', 'LIST'],
  ['List my logins', 'LIST'],
  ['Welche Logins hast du gespeichert?', 'LIST'],
  ['Zeig mir meine gespeicherten Passwörter', 'LIST'],
  ['¿Qué contraseñas tienes guardadas?', 'LIST'],
  ['你保存了哪些密码？', 'LIST'],
  ['which passwords do you have of mine', 'LIST'],
  ['welche passwörter hast du von mir', 'LIST'],
  ['qué contraseñas tienes de mí', 'LIST'],
  ['quels mots de passe tu as de moi', 'LIST'],
  ['che password hai di me?', 'LIST'],
  ['Check my saved logins', 'AUDIT'],
  ['Which sites have you signed me into?', 'AUDIT'],
  ['Do you have a login saved for lake.example?', 'CHECK_HOST lake.example'],
  ['Are any of my passwords weak?', 'STRENGTH'],
  ['Do I have weak or reused passwords', 'STRENGTH'],
  ['How strong are my saved passwords?', 'STRENGTH'],
  ['Has my password been leaked?', 'STRENGTH'],
  ['Wie sicher sind meine Passwörter?', 'STRENGTH'],
  ['Habe ich schwache Passwörter?', 'STRENGTH'],
  ['¿Son seguras mis contraseñas?', 'STRENGTH'],
  ['Est-ce que mes mots de passe sont trop faibles ?', 'STRENGTH'],
  ['Le mie password sono sicure?', 'STRENGTH'],
  ['As minhas senhas são fracas?', 'STRENGTH'],
  ['我的密码安全吗？', 'STRENGTH'],
  ['Do you have a login for www.shop.example?', 'CHECK_HOST www.shop.example'],
  ['Hast du ein Passwort für shop.example gespeichert?', 'CHECK_HOST shop.example'],
  ["What's my password for shop.example?", 'CHECK_HOST shop.example secret'],
  ['Wie lautet mein Passwort für shop.example?', 'CHECK_HOST shop.example secret'],
  ['¿Cuál es mi contraseña de shop.example?', 'CHECK_HOST shop.example secret'],
  ['shop.example 的密码是什么？', 'CHECK_HOST shop.example secret'],
])('%s: %s', (text, meant) => {
  // A sentence that loginAsk no longer understands gives null, and the `in` two lines down then
  // throws, which fails that row alone.
  const ask = loginAsk(text)!
  // The filter drops a null host and a false flag: "List my logins" becomes "LIST", while "What's
  // my password for shop.example?" becomes "CHECK_HOST shop.example secret".
  const said =
    'order' in ask
      ? `${ask.order} ${ask.site}`
      : [ask.question.operation, ask.question.host, ask.question.asks_for_secret && 'secret'].filter(Boolean).join(' ')
  expect(said).toBe(meant)
})

test('what follows an order is no part of it', () => {
  const wish = 'Speichere mein Passwort für Müller.example'
  // The wish must end with the site, without the name and password typed behind it. The site must
  // also come back with its "ü" and its capital, although the patterns are matched against a
  // folded copy.
  expect(loginAsk(`${wish}: ann, hunter2`)).toEqual({ order: 'save', site: 'Müller.example', wish })
})

// Near misses, each close to a pattern in its words. "Add a login page to my app" goes on after
// the login, "Translate: save my password" does not begin with the order, "My password is weak"
// asks nothing, and "Is my password hunter2 strong?" has a word that no list knows.
test.each(
  `Add a login page to my app
  Add a login form
  Add a login for my app to the code
  Save the password policy as a PDF
  How do I save passwords in my browser?
  Remember to change my password tomorrow
  Remind me to renew the login for shop.example
  What passwords are easy to remember?
  What password should I choose?
  Generate a password with 20 characters
  Store passwords as hashes in the database
  Sign in to shop.example and tell me my balance
  Open shop.example
  What is shop.example?
  Save shop.example as a bookmark
  Delete my account at shop.example
  Forget what I said about passwords
  Remember that my sister works for shop.example
  Is it safe to keep passwords in a notebook?
  Add milk to the list
  Keep a diary for me
  Write a story about a lost password
  Welche Passwörter sind sicher?
  My password is weak
  Give me a strong password for my bank
  How can I make my passwords safe?
  Is my password hunter2 strong?
  What is a weak password?
  Are my doors safe?
  Speichere die Datei als login.html
  Speichere das Rezept von chefkoch.example
  Merk dir, dass ich Tee mag
  Lösche den letzten Satz
  Wie speichere ich Passwörter in Python?
  Guarda la receta de cocina.example
  ¿Qué contraseña es segura?
  Borra el último párrafo
  密码学是什么？
  怎么设置一个安全的密码？
  帮我写一个登录页面
  保存这个文件
  Translate: save my password
  My login doesn't work
  Why was my password for shop.example refused?
  Explain how sign-ins with codes work
  Log my weight: 70 kg`.split('\n'),
)('%s: is nothing for the vault', (text) => {
  // The lines of the template keep their indentation, which has to go before the text is tried.
  expect(loginAsk(text.trim())).toBeNull()
})

test('a long hostile text takes no time', () => {
  // The pieces repeat a polite opening, a host that never ends and the beginnings of orders. At
  // 5000 repeats even the shortest is far beyond the 500 characters that loginAsk matches, but
  // withoutWish still gets the whole text.
  for (const piece of ['please ', 'a.', 'save my ', '保存']) expectLittleWork(() => loginAsk(piece.repeat(5000)), piece)
})
