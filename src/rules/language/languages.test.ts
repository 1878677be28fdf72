import { expect, test } from 'vitest'
import {
  asksForLanguage,
  detectSourceLang76,
  langName76,
  latestTongue,
  sameLanguage76,
  tellingOf,
  tongueBefore,
  tongueOf,
} from '#rules/language/languages'

test.each([
  ['The word for cat is ねこ', 'ja'],
  ['漢字', 'zh'],
  ['고양이', 'ko'],
  ['Привет, the world', 'ru'],
  ['Hello', 'latin'],
  ['the cat', 'en'],
  ['Une longue phrase qui ne parle que de mes chats', 'latin'],
  ['A sentence of some length about cats and dogs', 'en'],
  ['12 + 3 = 15 …', ''],
])('"%s" is written in "%s"', (text, language) => {
  expect(detectSourceLang76(text)).toBe(language)
})

test.each([
  ['12 + 3', 'fr', true],
  ['Привет', 'ru-RU', true],
  ['the cat', undefined, true],
  ['the cat', 'fr', false],
  ['Le chat dort', 'fr', false],
])('"%s" needs no translation into %s: %s', (text, target, isSame) => {
  expect(sameLanguage76(text, target)).toBe(isSame)
})

test('languages have names', () => {
  expect(['pt-BR', 'EN', 'xx', ''].map(langName76)).toEqual(['Portuguese', 'English', 'xx', 'that language'])
})

test.each([
  ['And in German?', true],
  ['Und auf Spanisch?', true],
  ['¿Y en inglés?', true],
  ['那英语呢？', true],
  ['And in Germany?', false],
  ['Restaurants in German towns', false],
])('"%s" asks for a language: %s', (text, asks) => expect(asksForLanguage(text)).toBe(asks))

test.each([
  ['Remind me tomorrow at 9 to call Mum', 'en'],
  ['Erinnere mich morgen um 9 an Mama', 'de'],
  ['Lösch sie wieder', 'de'],
  ['Was kostet das?', 'de'],
  ['Il pennello costava 40 euro, correggi', 'it'],
  ['Pincéis custam 40, corrige por favor', 'pt'],
  ['Los pinceles cuestan 40, por favor', 'es'],
  ['L’électricité de mars était de 95 €', 'fr'],
  ['Bau mir eine To-do-Liste', 'de'],
  ['That was all.', 'en'],
  ['Yesterday was great', 'en'],
  ['Recuérdame mañana a las 9 llamar a mamá', 'es'],
  ["Rappelle-moi demain à 9 h d'appeler maman", 'fr'],
  ['明天九点提醒我打电话', 'zh'],
  ['an hour earlier', 'en'],
  ['Save this as a goal: run 5 km', 'en'],
  ['No, 8 hours', 'en'],
  ['Morgen Mark anrufen', 'de'],
  ['18:30', 'en'],
  ['Öffne shop.example', 'de'],
  ['Verbinde GitHub', 'de'],
  ['Abre shop.example', 'es'],
  ['Abre o site', 'pt'],
  ['Ouvre shop.example', 'fr'],
  ['Apri shop.example', 'it'],
  ['Open shop.example', 'en'],
  ['Ricordami domani di chiamare la mamma', 'it'],
  ['Me lembra amanhã de ligar para a minha mãe', 'pt'],
  ['Herinner me morgen aan de tandarts', 'nl'],
  ['Combien font 12 % de 340 ?', 'fr'],
  ['Explique la photosynthèse', 'fr'],
  ['Scrivi una mail a Anna', 'it'],
  ['Dammi tre idee', 'it'],
  ['Receita de bolo', 'pt'],
  ['¿Quién ganó ayer?', 'es'],
  ['Danke', 'de'],
  ['Weather in Los Angeles', 'en'],
  ['run ls -la', 'en'],
  ['npm init -y', 'en'],
  ['heise.es/de', 'en'],
])('"%s" is answered in %s', (text, code) => expect(tongueOf(text)).toBe(code))

test('what could be of several languages goes on in that of the chat', () => {
  const user = (content: string) => ({ role: 'user', content })
  const messages = [user('Muda a cor de fundo, por favor'), user('ok'), user('Tentar de novo')]
  expect([latestTongue(messages), tongueOf(tellingOf('Mais de um', messages))]).toEqual(['pt', 'pt'])
  expect(latestTongue([...messages, user('What is that?')])).toBe('en')
})

test.each([
  ['Quiero una web para la boda', 'si', 'es'],
  ['Quiero una web para la boda', 'mas grande', 'es'],
  ['Quiero una web para la boda', 'la foto no se ve', 'es'],
  ['Quiero una web para la boda', 'no pasa nada cuando le doy a comprobar!!', 'es'],
  ['Quiero una web para la boda', 'me da error', 'es'],
  ['Fais-moi un site pour mon café', 'non', 'fr'],
  ['Ich will eine Eieruhr', 'weich soll 7 min sein', 'de'],
  ['What is the time?', 'Borra la lista', 'es'],
  ['What is the time?', 'Wetter morgen', 'de'],
  ['Was ist das?', 'Cancel the timer', 'en'],
  ['Supprime le rappel des clés', 'Tell me when Tom Baker writes', 'en'],
  ['Show me my reminders', 'Annule lundi', 'fr'],
  ['Show me my reminders', 'Du courrier ?', 'fr'],
  ['Supprime le rappel des clés', 'Any mail on Monday?', 'en'],
])('after "%s", "%s" is answered in "%s"', (before, text, language) => {
  const messages = [before, text].map((content) => ({ role: 'user', content }))
  expect(latestTongue(messages)).toBe(language)
})

test('an answer keeps its language when the user goes on in another', () => {
  const user = (content: string) => ({ role: 'user', content })
  const answer = { role: 'assistant', content: '' }
  const messages = [user('Was ist das?'), user('ok'), answer, user('And what is this?')]
  expect(tongueBefore(answer, messages)).toBe('de')
  expect(tongueBefore(answer, [answer, ...messages])).toBeNull()
})
