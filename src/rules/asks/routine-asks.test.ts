/*
 * Runs whole messages through routineAsk and compares the order and its schedule as one line of
 * text. The first table holds messages that must become a routine, in several languages and with
 * the time in front, in the middle or at the end. The second holds near misses, which must give
 * nothing because the repeated time belongs to what is asked, or because nothing is ordered at
 * all. Both tables go through the same helper, so an empty string stands for null.
 */
import { expect, test } from 'vitest'
import { routineAsk } from '#rules/asks/routine-asks'

/**
 * A fixed moment and zone keep the results the same on whatever day and machine the tests run.
 */
const now = Date.parse('2026-06-10T12:30:20Z')
/**
 * Object.values follows the order in which the arguments were set, and an array of days turns into
 * a comma list. A weekday rule for eight thus reads "08:00 1,2,3,4,5", and an idle one "idle 120".
 */
const told = (text: string) => {
  const ask = routineAsk(text, now, 'Europe/Vienna')
  return ask ? `${ask.text} | ${Object.values(ask.args).join(' ')}` : ''
}

// Days count from Monday as 1 to Sunday as 7. Without an hour the expected time is 09:00, or 20:00
// for "cada noche". A question word is no bar when the time comes first, as in "Every day at
// 18:00: what's …", since only words before a closing time are searched for one.
test.each([
  ['Every morning at 7 tell me the weather in Graz', 'Tell me the weather in Graz | 07:00 1,2,3,4,5,6,7'],
  ['Tell me every morning at 7 the weather in Graz.', 'Tell me the weather in Graz | 07:00 1,2,3,4,5,6,7'],
  ['Tell me the weather in Graz every morning at 7', 'Tell me the weather in Graz | 07:00 1,2,3,4,5,6,7'],
  ['Can you give me a summary of the news every weekday at 8?', 'Give me a summary of the news | 08:00 1,2,3,4,5'],
  ["Every day at 18:00: what's the bitcoin price?", "What's the bitcoin price | 18:00 1,2,3,4,5,6,7"],
  ['Give me an overview of my goals every Monday', 'Give me an overview of my goals | 09:00 1'],
  ['Every weekday at 6:30 give me a briefing', 'Give me a briefing | 06:30 1,2,3,4,5'],
  ['Jeden Montag eine Zusammenfassung meiner Ziele', 'Eine Zusammenfassung meiner Ziele | 09:00 1'],
  ['Sag mir jeden Morgen um 7 das Wetter in Graz', 'Sag mir das Wetter in Graz | 07:00 1,2,3,4,5,6,7'],
  ['Gib mir bitte jeden Freitag um 17 Uhr einen Überblick', 'Gib mir bitte einen Überblick | 17:00 5'],
  ['Dime el tiempo en Madrid todos los días a las 8', 'Dime el tiempo en Madrid | 08:00 1,2,3,4,5,6,7'],
  ['Tell me every Sunday how much I spent this week', 'Tell me how much I spent this week | 09:00 7'],
  ['Every evening at 8 tell me the weather for tomorrow', 'Tell me the weather for tomorrow | 20:00 1,2,3,4,5,6,7'],
  ['Pregúntame cada noche cómo fue mi día', 'Pregúntame cómo fue mi día | 20:00 1,2,3,4,5,6,7'],
  ['每天晚上八点问我今天过得怎么样', '问我今天过得怎么样 | 20:00 1,2,3,4,5,6,7'],
  ['Every evening at 8 ask me how my day was', 'Ask me how my day was | 20:00 1,2,3,4,5,6,7'],
  ['每天早上7点告诉我北京天气', '告诉我北京天气 | 07:00 1,2,3,4,5,6,7'],
  ['Research the news every morning', 'Research the news | 09:00 1,2,3,4,5,6,7'],
  ['Research the best heat pumps every Monday at 8', 'Research the best heat pumps | 08:00 1'],
  ['Recherchiere jeden Morgen die Nachrichten', 'Recherchiere die Nachrichten | 09:00 1,2,3,4,5,6,7'],
  ['Investiga cada mañana las noticias', 'Investiga las noticias | 09:00 1,2,3,4,5,6,7'],
  ['When I open the app, tell me the weather', 'Tell me the weather | startup'],
  ['Wenn ich die App öffne, sag mir das Wetter', 'Sag mir das Wetter | startup'],
  ["When I've been idle for 2 hours, suggest a goal to work on", 'Suggest a goal to work on | idle 120'],
])('“%s” is a routine', (text, wanted) => expect(told(text)).toBe(wanted))

// Each message fails at some step: "why" or "who" before a closing time makes it part of a clause,
// "for" right before "every day" makes it a habit, and "it crashes" after an opening event is no
// order. "Write a poem. It should …" is turned away earlier, for being two sentences.
test.each([
  'Tell me the weather in Graz',
  'Tell me the weather in Graz tomorrow at 7',
  'Every morning I wake up at 7',
  'Every Monday I go running',
  'Tell me why I wake up every night at 3',
  'What do I do every Monday?',
  'Which shops are open every day?',
  'I want to learn ten words every day',
  'Jeden Tag esse ich einen Apfel',
  'Warum regnet es jeden Montag?',
  'Tell me a story about a man who runs every day',
  'What is the meaning of “every day”?',
  'Write a poem. It should mention every Monday.',
  'How does the tide change every day?',
  'When I open the app, it crashes',
  'Give me a recipe that I can cook every day',
  'Gib mir ein Rezept, das ich jeden Tag kochen kann',
  'Show me exercises for every day',
  'Write me a poem about weekends',
  'Tell me a joke about Mondays',
  'Show me daily exercises',
  'Suggest hourly rates for a designer',
  'Show me museums open on weekends',
  'Schreib mir einen Text über einen Mann, der jeden Tag läuft',
  'My goal is to run 5 km every week',
  'Research why people wake up every night',
  'Research exercises for every day',
])('“%s” is none', (text) => expect(told(text)).toBe(''))
