/*
 * Pins down which chat messages become a web search, and with which words. Each text goes into
 * `webQuery` and comes back as the query or as null. The first table expects the whole message
 * back, the second only its subject, and the third null; the last test is about time, not results.
 */
import { expect, test } from 'vitest'
import { webQuery } from '#rules/fresh-asks'
import { expectQuick } from '../../tests/support/hostile'

test.each([
  'Who won yesterday?',
  'Who won the US election?',
  'Who won the Champions League final?',
  'Will it rain in Graz tomorrow?',
  'Weather in Lisbon',
  'latest news',
  'What is the latest version of Node.js?',
  'Who is currently the president of France?',
  'What happened in Berlin today?',
  'Which films came out this week?',
  'Wie wird das Wetter in Wien?',
  'Wer hat gestern das Spiel gewonnen?',
  'Wie hoch ist der Wechselkurs von Euro zu Dollar?',
  '¿Quién ganó ayer?',
  'Quel temps fait-il à Lyon aujourd’hui ?',
  '今天北京天气怎么样？',
  '昨天谁赢了？',
  '東京の天気は？',
  'Кто выиграл вчера?',
  'Premier League table',
  'Bundesliga Tabelle',
  'Who is the chancellor of Austria?',
  'Wer ist der Präsident von Frankreich?',
  'Was gibt es Neues in Österreich?',
  'Was gibt es heute Neues in Essen?',
  'Is the pharmacy in Graz open now?',
  'Which dishwasher should I buy?',
  '哪款扫地机器人最好？',
])('"%s" is for the web', (text) => {
  // Curly apostrophes are expected back as straight ones: "aujourd’hui" in the French row returns
  // as "aujourd'hui". The other rows hold none, so they must return unchanged, question mark
  // included.
  expect(webQuery(text)).toBe(text.replaceAll('’', "'"))
})

// An order to search or to report is cut off, and what it is about remains. The article goes with
// the order when it belongs to it: "Zusammenfassung der Nachrichten" leaves "Nachrichten", while
// "Sag mir die Nachrichten" keeps "die".
test.each([
  ['Search the web for frozen lakes', 'frozen lakes'],
  ['google: best pizza in Graz', 'best pizza in Graz'],
  ['Suche im Internet nach meinem Lieblingslied', 'meinem Lieblingslied'],
  ['上网查一下 冰湖', '冰湖'],
  ['Give me a briefing of the news', 'the news'],
  ['Sag mir die Nachrichten', 'die Nachrichten'],
  ['Gib mir eine kurze Zusammenfassung der Nachrichten', 'Nachrichten'],
])('"%s" looks for "%s"', (text, query) => {
  expect(webQuery(text)).toBe(query)
})

// Many rows are close neighbours of ones in the first table, so a loosened rule shows here first.
// "Was gibt es heute Neues in Essen?" is a search, "Was gibt es heute zu essen?" is not; "Was gibt
// es Neues in Österreich?" is one, "Was gibt es Neues?" without a place is not.
test.each([
  'What is photosynthesis?',
  'What a day today',
  'How are you today?',
  'What should I cook tonight?',
  'What did I tell you yesterday?',
  'The weather is lovely. I love it.',
  'Nice weather!',
  'Write a poem about the weather today',
  'What day is it today?',
  'Wie spät ist es gerade?',
  'Explain how weather forecasts work',
  'What is the current working directory in bash?',
  'Is 7 a prime number?',
  'My team won yesterday!',
  'Wie geht es dir heute?',
  'Ich habe gestern gewonnen',
  'Übersetze: Wer hat gestern gewonnen?',
  'Who was Marie Curie?',
  'What does https://lakes.example say about the weather?',
  'Hola, ¿cómo estás hoy?',
  '今天几点了？',
  'Tell me a joke about the news',
  'Tell me how my day was',
  'Give me an overview of photosynthesis',
  'What is a newspaper?',
  'Summarize the history of Rome',
  'Does hot weather make dogs tired?',
  'What is the difference between weather and climate?',
  'How do I center a div?',
  'Google',
  "What's new?",
  'Was gibt es Neues?',
  'Who is the main character of Hamlet?',
  'Wer ist der Mörder im Roman?',
  'Which is better, tea or coffee?',
  'Stop the news',
  'Can you search the web?',
  '¿Qué tengo que hacer hoy?',
  'Was steht heute an?',
  "What's for dinner tonight?",
  'Was gibt es heute zu essen?',
  '¿Qué hay de cena hoy?',
  '今天晚上吃什么？',
])('"%s" is not', (text) => {
  // Null and nothing else: an empty query would fail here.
  expect(webQuery(text)).toBeNull()
})

test('takes no long time for any text', () => {
  expectQuick(webQuery, ['today ', 'search the web for '])
})
