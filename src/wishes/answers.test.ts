/*
 * Feeds short messages in many languages to the functions that tell a yes, a no, thanks, a
 * farewell, a question and a wish for a link apart. They judge the text alone, so no state has to
 * be set up. Yes and no are checked together in a row because the functions lean on one another:
 * `saysYes` asks `saysNo`, and `saysThanksAlone` asks `saysYes`.
 */
import { expect, test } from 'vitest'
import {
  answersThanks,
  isQuestion,
  saysBye,
  saysInPassing,
  saysNo,
  saysThanksAlone,
  saysYes,
  wantsLink,
} from '#wishes/answers'

// “yesss” is read as “yes”, since a letter that stands three times or more in a row shrinks to
// one. The sign behind “ok 👍🏽” is dropped before the words are looked at.
test.each([
  ...['Yes', 'yes, please!', 'ok', 'Ja bitte', 'd’accord', '好的。', 'Sí, por favor', 'Ja, mach das', 'Go ahead'],
  ...['Ja, leg los!', '¡Sí, adelante!', 'Oui, vas-y', '好的，开始吧', 'はい、お願いします', "Yes, that's what I want"],
  ...[
    'sure, go for it',
    'да',
    'Passt so',
    'yes, thanks',
    'Ja, danke',
    'sí, gracias',
    'oui merci',
    'sì grazie',
    'yesss',
  ],
  ...['sure, thanks', 'go for it, cheers', '是的，谢谢', 'perfect', 'ok', 'Yes 😊', 'ok 👍🏽', 'Sí, gracias! 🙏'],
])('“%s” is a yes', (text) => {
  expect([saysYes(text), saysNo(text)]).toEqual([true, false])
})

test.each([
  ...['No', 'no thanks', 'Nein, danke', "don't", '不要', 'Nein, lieber nicht', 'No, don’t buy it!', 'not yet'],
  ...['Nicht kaufen, bitte', 'Mejor no', '先不要', "No, don't build it", 'nah never mind', "no, don't run it!", 'nooo'],
  ...['Nein, nicht ausführen', 'mach das bitte nicht', 'no lo borres', 'non, ne le fais pas', 'non farlo', 'hell no'],
  ...['não, obrigado', 'forget it', 'auf keinen Fall', 'thanks but no', '不用了，谢谢', 'on second thought no', 'stop'],
  ...['no 😅', 'Nein, danke 🙈'],
  ...[
    'nie, jednak nie',
    'Nee, toch maar niet',
    'нет, лучше не надо',
    'やっぱりやめて',
    'non, finalement non',
    'no, actually not',
  ],
])('“%s” is a no', (text) => {
  expect([saysYes(text), saysNo(text)]).toEqual([false, true])
})

// “ok?” fails on its question mark. In “No, go ahead” the second clause neither refuses nor is
// idle, so the first can't make it a no.
test.each([
  ...['yes, and book a table', 'please', 'okay but first tell me why', 'No, take the blue one', 'ok?', 'it', ''],
  ...[
    'Nein, lieber die blaue',
    'Ja, nein',
    'Yes, but make it blue',
    'why not?',
    'go back',
    'thanks',
    'wait',
    'not sure',
  ],
  ...[
    'No, go ahead',
    'Kein Problem',
    'Nein, ich komme nicht',
    'no milk, eggs',
    'Moment',
    'yes if it is empty',
    'nie, ten drugi',
    'nie wiem',
  ],
])('“%s” is neither', (text) => {
  expect([saysYes(text), saysNo(text)]).toEqual([false, false])
})

test.each([
  ...['ok thanks', 'super, danke', 'perfect, thank you!', 'ok danke', 'perfecto, gracias', 'parfait, merci', 'thx!'],
  ...['va bene, grazie', 'tá bom, valeu', '好的，谢谢', 'looks good, thanks', 'that’s it, thanks', 'passt, danke dir'],
  ...['ok спасибо', 'vale, gracias', 'd’accord merci', 'great, thank you so much!', 'cheers'],
  ...['thanks 😊', 'Danke!! 🙏🙏', 'merci ❤️'],
])('“%s” only thanks, and agrees to nothing', (text) => {
  // “ok” alone is a yes above, yet beside thanks it counts as mere praise and no longer agrees,
  // unlike the “sure” of “sure, thanks”.
  expect([saysThanksAlone(text), saysYes(text), saysNo(text)]).toEqual([true, false, false])
})

// Each part between commas, full stops or emoji has to be a farewell or thanks by itself, so
// “remind me at 8” spoils the “Good night” before it. The cast makes pairs of what `map` infers as
// plain arrays.
test.each([
  ...['Okay, thanks, bye!', 'Danke, tschüss.', 'Gracias, hasta luego', 'Merci, au revoir', '谢谢，再见'].map((text) => [
    text,
    true,
  ]),
  ...[
    'Thanks, good night ❤️',
    'danke, gute Nacht!',
    'brigada, boa noite',
    'dzięki, good night',
    'ok grazie, buonanotte',
  ].map((text) => [text, true]),
  ...['Good Night Moon', 'Good night, remind me at 8', 'Good night?'].map((text) => [text, false]),
  ...['Thanks, call Ann', 'Tschüss sagt man wie auf Spanisch?'].map((text) => [text, false]),
] as [string, boolean][])('“%s” is a farewell: %s', (text, expected) => {
  expect(saysBye(text)).toBe(expected)
})

// A question has to speak of a page, and anything else has to be an order about a link. “Can you
// open the link, please?” is such an order, as its “please” makes it a wish.
test.each([
  ['Open the link in the mail', true],
  ['Can you open the link, please?', true],
  ['Ouvre le lien', true],
  ['What does the article in the newsletter say?', true],
  ['Worum geht es in dem Artikel?', true],
  ['Is this link safe?', false],
  ['Wohin führt der Link?', false],
  ['Nice page, that one', false],
  ['What does she want?', false],
])('“%s” wants a link followed: %s', (text, is) => expect(wantsLink(text)).toBe(is))

// In “if it rains, Monday” the comma ends a clause before the message is over, so more than a
// supposition is said.
test.each([
  ["you're a star", true],
  ['du bist ein Schatz!', true],
  ['if it rains Sunday', true],
  ["not that I'm counting", true],
  ['if it rains, Monday', false],
  ['if you can move it to Sunday', false],
  ["you're out of milk, add some", false],
  ['si, a las 8', false],
])('“%s” is only said in passing: %s', (text, is) => expect(saysInPassing(text)).toBe(is))

// No row has a question mark, so it is the first words that decide, once a “lol” or “haha” is
// taken off. “did the shopping” leaves out who did it and so tells something.
test.each([
  ['lol why is it always empty', true],
  ['hat er genommen', false],
  ['hab ich schon erledigt', false],
  ['hat er die Tropfen genommen', true],
  ['hat er angerufen', true],
  ['did my back exercises in the hotel btw', false],
  ['did the shopping', false],
  ['did beas as well while i was at it', false],
  ['did ben call too', true],
  ['did my parcel arrive today', true],
  ['did the plumber come today', true],
  ['haha add milk', false],
  ['ah, y mañana igual', false],
  ['hay que llevar 800 pesos', false],
  ['es 5 y media', false],
  ['hay que llevar algo', true],
  ['que sean 3 litros', false],
  ['que sejam 3 litros', false],
])('“%s” is a question: %s', (text, is) => expect(isQuestion(text)).toBe(is))

test.each([
  ['thanks!', 'You’re welcome! Good night.', true],
  ['Danke dir', 'Gern geschehen!', true],
  ['ok merci', 'De rien !', true],
  ['thanks', 'You’re welcome, and don’t forget to pay Eve.', false],
  ['Can I eat it?', 'No problem.', false],
])('to “%s”, “%s” says nothing else than welcome: %s', (thanks, text, is) =>
  expect(answersThanks(text, thanks)).toBe(is),
)
