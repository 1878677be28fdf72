/*
 * Checks how sentences about reminders, routines, watches and goals become orders, with the clock
 * held on a Wednesday afternoon in Berlin. There are two ways in: told sends a user's words
 * through read and deedOf and prints the sure orders as one string, while other tests look up a
 * wish and call its order with the fields a model has written, beside the user's own clause. Five
 * planned reminders are set before a test, so 'Tea' in an expected order is the id of one of them.
 * Tests that would be disturbed by these drop them or put their own under the same id.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { createGoal104 } from '#memory/goals/goals'
import { nowDoes } from '#models/abilities'
import { replacedBy } from '#schedule/correct-last-reminder'
import { dropReminder, putReminder } from '#schedule/reminders-here'
import { movedAsWritten } from '#schedule/time-of-model'
import { wishes } from '#schedule/wishes'
import { deedOf, deedsOf } from '#wishes/blocks'
import { read } from '#wishes/read'
import type { Found } from '#wishes/wish'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  // In Berlin this is 14:30:20 on Wednesday 10 June 2026, two hours ahead of UTC. The expected
  // values count from it: "tomorrow" is 2026-06-11, "Friday" is 2026-06-12, "in 10 minutes" is
  // 14:40. Just Date is faked, so promises and real timers go on and the async test can await.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-06-10T12:30:20Z') })
  freshState()
  // The expected hours are those of Berlin. Timestamps in the tests are mostly written in UTC, so
  // 16:30Z there stands for 18:30 here.
  state.longTerm.tz = 'Europe/Berlin'
  nowDoes('reminders')
  for (const thing of things) plan(thing)
})
afterEach(() => void vi.useRealTimers())

/**
 * An answer that has neither a reminderId nor a due id. Put behind another message, it makes a
 * chat whose last word is about no reminder.
 */
const hello = [{ role: 'assistant' as const, content: 'Hello', ts: 1 }]
/**
 * Each name serves as id and as text, so the task in an expected order shows directly which
 * reminder was found. "Tea" and "Tee", "Dentist" and "Zahnarzt" stand side by side, so that
 * English and German sentences each find their own.
 */
const things = ['Tea', 'Dentist', 'Zahnarzt', 'Tee', 'Timer']
/**
 * One time, tomorrow at 09:00, and not yet done, so that it counts as waiting. The cast lets a
 * reminder with no more than these fields pass the type check. Calling it again in a test adds one
 * more.
 */
const plan = (text: string) =>
  putReminder({
    localId: text,
    kind: 'reminder',
    text,
    rule: { kind: 'once', at: '2026-06-11 09:00' },
    done: false,
  } as never)

/**
 * Reads a text and prints its sure orders, joined by " + ". What read holds merely for likely is
 * not printed, so '' means that nothing was sure. Object.values follows the order in which the
 * fields were set: 'change | Dentist | 10' therefore checks that wants, task and when come in this
 * order, too.
 */
function told(text: string, chat?: Chat): string {
  const orders = read(text, chat).sure.map((order) => deedOf(order, chat).understanding)
  return orders
    .map(({ intent, schedule, reminderOrder }) => {
      // This comes before the schedule: an order that has both is printed by its reminderOrder
      // alone.
      if (reminderOrder) return Object.values(reminderOrder).join(' | ')
      // The empty when holds the first place, so a value for it in args, such as 'startup', is
      // printed before the others wherever it stood. Without one, trim takes away the blank that
      // is left. Lists become text with commas: a time of '09:00' and the days [1, 2] give '09:00
      // 1,2'.
      return schedule
        ? `${schedule.text} | ${Object.values({ when: '', ...schedule.args })
            .join(' ')
            .trim()}`
        : intent
    })
    .join(' + ')
}

// An hour that is past moves to the next day: at 14:30, "at 8 and 20" is 2026-06-11 08:00 and
// 2026-06-10 20:00, in the order spoken. Days are put by date instead, so "Monday and Friday"
// begins with Friday the 12th. A day without an hour is at 09:00. Weekdays count from 1 for Monday
// to 7 for Sunday. One minute from now keeps its seconds, 14:31:20, while five minutes give 14:35.
// A text with nothing behind the bar was understood without a time; a wholly empty value means
// that no sure order was read.
test.each([
  ['Erinnere mich daran, die Wäsche aufzuhängen, um 18 Uhr', 'Die Wäsche aufhängen | 2026-06-10 18:00'],
  ['Erinnere mich morgen, Anna hinzuzufügen', 'Anna hinzufügen | 2026-06-11 09:00'],
  ['Erinnere mich übernächsten Dienstag um 8 an die Blutabnahme', 'Blutabnahme | 2026-06-23 08:00'],
  ['提醒我明天9点买五号电池', '买五号电池 | 2026-06-11 09:00'],
  ['what do i have tomorrow', 'list | what do i have tomorrow'],
  ['was habe ich morgen vor', 'list | was habe ich morgen vor'],
  ['what do i have in the fridge', ''],
  // No to-dos: nobody has to do them.
  ['show my scheduled tasks', 'list'],
  ['Zeig meine geplanten Aufgaben', 'list'],
  ['muéstrame mis tareas programadas', 'list'],
  ['What is a scheduled task in Windows?', ''],
  // The user feeds it, and the app has nothing to find out each time.
  ['Can you tell me every Monday at 9 to feed the cat', 'Feed the cat | 09:00 1'],
  ['Ask me every Monday for my weight', 'My weight | 09:00 1'],
  ['Frag mich jeden Sonntag, wie viel ich gelaufen bin', 'Wie viel ich gelaufen bin | 09:00 7'],
  ['Tell me every Monday at 9 what my shares do', 'Tell me what my shares do | 09:00 1'],
  ['Tell me what the weather is like every morning at 7', 'Tell me what the weather is like | 07:00 1,2,3,4,5,6,7'],
  // Two days are no "Remind me tomorrow" with another order behind it.
  ['Remind me tomorrow and on Friday at 8 to take my drops', ''],
  ['rappelle-moi matin et soir à 8h de prendre mes gouttes', ''],
  ['Call McDonald at 5', 'Call McDonald | 2026-06-10 17:00'],
  ['Water the plants every 2 hours', 'Water the plants | 120 14:30'],
  [
    'Remind me every day at 9 for 3 days to water the plants',
    'Water the plants | 2026-06-11 09:00,2026-06-12 09:00,2026-06-13 09:00',
  ],
  ['Remind me every Monday at 9 to order food for 7 days', ''],
  [
    'Remind me every day at 9 from tomorrow until Friday to water the plants',
    'Water the plants | 2026-06-11 09:00,2026-06-12 09:00',
  ],
  ['Water the orchid every Sunday, remind me at 10', 'Water the orchid | 10:00 7'],
  ['Remind me every Sunday to water the orchid, remind me at 10', ''],
  ['Charge my iPhone every 2 hours', 'Charge my iPhone | 120 14:30'],
  ['Ring Anna at 5', 'Ring Anna | 2026-06-10 17:00'],
  ['Erinner mich heute in acht Tagen um 9 an den Reifenwechsel', 'Reifenwechsel | 2026-06-17 09:00'],
  ['Remind me a week on Friday at 20:45 that the match starts', 'The match starts | 2026-06-19 20:45'],
  ['Set two alarms for tomorrow, 6 and 6.30', 'Alarm | 2026-06-11 06:00,2026-06-11 06:30'],
  ['Llamar a la consulta mañana a las 9', 'Llamar a la consulta | 2026-06-11 09:00'],
  ['Pagar a consulta amanhã às 10', 'Pagar a consulta | 2026-06-11 10:00'],
  ['Dare da mangiare alle api domani alle 7', 'Dare da mangiare alle api | 2026-06-11 07:00'],
  // What a program calls is no chore.
  ...[
    'Call the function every 5 minutes',
    'Call loadUsers every 5 minutes',
    'Call poll() every 5 minutes',
    'Clean the cache every morning at 6',
    'die Funktion alle 5 Minuten aufrufen',
    'Llamar a la función cada 5 minutos',
    'Appeler la fonction toutes les 5 minutes',
    'Chiamare la funzione ogni 5 minuti',
    "Chiamare l'API ogni 5 minuti",
  ].map((text): [string, string] => [text, '']),
  ['Erinner mich um 18 Uhr an die Wäsche, ja?', 'Wäsche | 2026-06-10 18:00'],
  ['remind me um 18 Uhr Insulin für Zimmer 4 zu checken', 'Insulin für Zimmer 4 checken | 2026-06-10 18:00'],
  ['Erinner mich in 10 minutes an the blood pressure check', 'The blood pressure check | 2026-06-10 14:40'],
  ['Remind me on Friday at five', ' | 2026-06-12 17:00'],
  ['Would you be so kind as to remind me tomorrow morning around eight to call Ann?', 'Call Ann | 2026-06-11 08:00'],
  ['remind me tomorrow to invite around 8 people', 'Invite around 8 people | 2026-06-11 09:00'],
  ['remind me tomorrow to buy 2 eggs and 3 onions', 'Buy 2 eggs and 3 onions | 2026-06-11 09:00'],
  ['remind me yoga mon 19 and thu 20', ''],
  ['call Ann tonight at 9, dont let me forget', 'Call Ann | 2026-06-10 21:00'],
  ['Remind me on Friday at five to call Ann.', 'Call Ann | 2026-06-12 17:00'],
  ['remind me to call Ann tomorrow at 8am', 'Call Ann | 2026-06-11 08:00'],
  ["Rappelle-moi d'appeler mon frère", 'Appeler mon frère | '],
  ['Rappelle-moi mardi mon cours', 'Mon cours | 2026-06-16 09:00'],
  ["Rappelle-moi demain d'appeler mon fils", 'Appeler mon fils | 2026-06-11 09:00'],
  ['remind me mon to call Ann', 'Call Ann | 2026-06-15 09:00'],
  ['Remind me on Friday to call Ann at five', 'Call Ann | 2026-06-12 17:00'],
  ['Can you remind me in 10 minutes about the tea?', 'The tea | 2026-06-10 14:40'],
  ['Tomorrow at noon remind me that the parcel comes', 'The parcel comes | 2026-06-11 12:00'],
  ['Remind me every Monday at 9 to water the plants', 'Water the plants | 09:00 1'],
  ['Remind me to take 2 pills at 8 and 20', 'Take 2 pills | 2026-06-11 08:00,2026-06-10 20:00'],
  [
    'Remind me at 8, 14 and 20 to take the drops',
    'Take the drops | 2026-06-11 08:00,2026-06-11 14:00,2026-06-10 20:00',
  ],
  ['Erinnere mich um 9 und 18 an die Tropfen', 'Tropfen | 2026-06-11 09:00,2026-06-10 18:00'],
  ['Ricordami domani alle 8 di chiamare la mamma', 'Chiamare la mamma | 2026-06-11 08:00'],
  ['me lembra todo dia às 7h do remédio', 'Remédio | 07:00 1,2,3,4,5,6,7'],
  ['Ricordami domani alle 8 della pillola', 'Pillola | 2026-06-11 08:00'],
  ['Remind me tomorrow at 8 do the dishes', 'Do the dishes | 2026-06-11 08:00'],
  ['Remind me on Monday and Wednesday at 7 to run', 'Run | 2026-06-15 07:00,2026-06-17 07:00'],
  ['Remind me to run on Monday and Friday at 7', 'Run | 2026-06-12 07:00,2026-06-15 07:00'],
  ['Erinnere mich am Montag und Mittwoch um 7 an die Tabletten', 'Tabletten | 2026-06-15 07:00,2026-06-17 07:00'],
  ['Rappelle-moi lundi et jeudi à 18h de courir', 'Courir | 2026-06-11 18:00,2026-06-15 18:00'],
  ['周一和周三早上七点提醒我跑步', '跑步 | 2026-06-15 07:00,2026-06-17 07:00'],
  ['Remind me at 5 or 6 to leave', ''],
  ['A nudge on Thursday at 9 would be good', ''],
  ['Weck mich am Freitag rechtzeitig', ''],
  ['Wake me on Friday in time', ''],
  ['Remind me at noon and midnight to check the oven', ''],
  ['Recuérdame a las 8, 14 y 20 tomar las gotas', ''],
  ['Set a timer for 10 minutes', 'Timer | 2026-06-10 14:40'],
  ['Remind me again in half an hour', ' | 2026-06-10 15:00'],
  ['Remind me to buy two tickets', 'Buy two tickets | '],
  ['Remind me tonight at 9 to water the plants', 'Water the plants | 2026-06-10 21:00'],
  ['Erinnere mich in 10 Minuten an den Tee', 'Tee | 2026-06-10 14:40'],
  ['Erinnere mich morgen um halb acht daran, die Blumen zu gießen', 'Die Blumen gießen | 2026-06-11 07:30'],
  ['Kannst du mich am Freitag um fünf an den Zahnarzt erinnern?', 'Zahnarzt | 2026-06-12 17:00'],
  ['Erinnere mich jeden Tag um 8 Uhr an die Tabletten', 'Tabletten | 08:00 1,2,3,4,5,6,7'],
  ['Erinnere mich nochmal in 5 Minuten', ' | 2026-06-10 14:35'],
  ['Recuérdame en 10 minutos que saque la pizza', 'Saque la pizza | 2026-06-10 14:40'],
  ['Rappelle-moi demain à 17h30 de sortir les poubelles', 'Sortir les poubelles | 2026-06-11 17:30'],
  ['10分钟后提醒我喝茶', '喝茶 | 2026-06-10 14:40'],
  ['提醒我明天下午三点开会', '开会 | 2026-06-11 15:00'],
  ['Remind me at 5 to buy tickets for Friday', 'Buy tickets for Friday | 2026-06-10 17:00'],
  ['Remind me to buy tickets for Friday', 'Buy tickets for Friday | '],
  ['Remind me on the 1st of every month to pay rent', 'Pay rent | 1 09:00'],
  ['Remind me that I have to call Tom', 'Call Tom | '],
  ['Remind me to take 2 pills at 8 pm', 'Take 2 pills | 2026-06-10 20:00'],
  ['Recuérdame tomar 2 pastillas a las 8', 'Tomar 2 pastillas | 2026-06-10 20:00'],
  ['me puedes recordar llamar a mamá mañana a las 9', 'Llamar a mamá | 2026-06-11 09:00'],
  ['mi puoi ricordare di chiamare Ada domani alle 9', 'Chiamare Ada | 2026-06-11 09:00'],
  ['Erinnere mich daran, dass ich morgen um 10 zum Arzt muss', 'Zum Arzt | 2026-06-11 10:00'],
  ['Remind me that tomorrow the plumber comes', 'The plumber comes | 2026-06-11 09:00'],
  ['Timer 10 Minuten', 'Timer | 2026-06-10 14:40'],
  ['10 minute timer', 'Timer | 2026-06-10 14:40'],
  ['Ponme una alarma a las 7', 'Alarma | 2026-06-11 07:00'],
  ['Pon un temporizador de 10 minutos', 'Temporizador | 2026-06-10 14:40'],
  ['明天早上七点叫醒我', '叫醒我 | 2026-06-11 07:00'],
  ['设一个十分钟的计时器', '计时器 | 2026-06-10 14:40'],
  ['帮我设明天七点的闹钟', '闹钟 | 2026-06-11 07:00'],
  ['Wake me up at 7', 'Alarm | 2026-06-11 07:00'],
  ['good night, wake me at 6:15', 'Alarm | 2026-06-11 06:15'],
  ['Wake me at 0630 tomorrow', 'Alarm | 2026-06-11 06:30'],
  ['alarm at 2200 hrs', 'Alarm | 2026-06-10 22:00'],
  ['remind me at 0900 and 1800 to take my pills', 'Take my pills | 2026-06-11 09:00,2026-06-10 18:00'],
  ['remind me on Friday at 1430 to call room 0630', 'Call room 0630 | 2026-06-12 14:30'],
  ['Weck mich morgen um 0630', 'Alarm | 2026-06-11 06:30'],
  ['erinnere mich morgen 0630 Uhr an den Bus', 'Bus | 2026-06-11 06:30'],
  ['despiértame mañana a las 0630', 'Alarma | 2026-06-11 06:30'],
  ['réveille-moi demain à 0630', 'Alarme | 2026-06-11 06:30'],
  ['明天0630叫醒我', '叫醒我 | 2026-06-11 06:30'],
  // No hours: a code, a year, an amount and a house.
  ['remind me tomorrow to type code 1845', 'Type code 1845 | 2026-06-11 09:00'],
  ['remind me on 3 May 2030 to renew the passport', 'Renew the passport | 2030-05-03 09:00'],
  ['remind me to renew the passport by 2030', 'Renew the passport by 2030 | '],
  ['remind me tomorrow at 9 to sell at 1500 euros', 'Sell at 1500 euros | 2026-06-11 09:00'],
  ['remind me tomorrow to look at 2024 taxes', 'Look at 2024 taxes | 2026-06-11 09:00'],
  ['Remind me tomorrow to meet Bob at 1845 Main Street', 'Meet Bob at 1845 Main Street | 2026-06-11 09:00'],
  ['set a 5 minute timer', 'Timer | 2026-06-10 14:35'],
  ['remind me in 1 minute to check the oven', 'Check the oven | 2026-06-10 14:31:20'],
  ['Timer 3 Minuten', 'Timer | 2026-06-10 14:33:20'],
  ['Erinnere mich bitte morgen früh an die Wäsche', 'Wäsche | 2026-06-11 09:00'],
  ['Erinnere mich am 1. Juli um 9 Uhr an die Miete', 'Miete | 2026-07-01 09:00'],
  ['Erinnere mich jeden Morgen um 7 an die Tabletten', 'Tabletten | 07:00 1,2,3,4,5,6,7'],
  ['Erinnere mich in einer Stunde, dass ich Mama anrufen muss', 'Mama anrufen | 2026-06-10 15:30'],
  ['Kannst du mich in 20 Minuten daran erinnern, den Ofen auszumachen?', 'Den Ofen ausmachen | 2026-06-10 14:50'],
  ['Kannst du mich morgen um 7 wecken?', 'Wecken | 2026-06-11 07:00'],
  ['réveille-moi demain à 6h', 'Alarme | 2026-06-11 06:00'],
  ["Rappelle-moi d'appeler maman à 18h", 'Appeler maman | 2026-06-10 18:00'],
  ['半小时后提醒我', ' | 2026-06-10 15:00'],
  ['Remind me on weekends at 10 to call mum', 'Call mum | 10:00 6,7'],
  ['Erinnere mich montags um 9 an den Müll', 'Müll | 09:00 1'],
  ['Remind me on Sundays at 6 pm to call Mum', 'Call Mum | 18:00 7'],
  ['Remind me weekdays at 8 to stretch', 'Stretch | 08:00 1,2,3,4,5'],
  ['Erinnere mich jeden Werktag um 7 Uhr an die Tabletten', 'Tabletten | 07:00 1,2,3,4,5'],
  ['Every Monday at 8 put bread on my shopping list', 'Put bread on my shopping list | 08:00 1'],
  ['Add coffee to my shopping list every Monday at 8', 'Add coffee to my shopping list | 08:00 1'],
  ['Setz jeden Montag um 8 Brot auf die Einkaufsliste', 'Setz Brot auf die Einkaufsliste | 08:00 1'],
  ['every Friday I add beer to my shopping list', ''],
  ['Erinnere mich übermorgen um 6 Uhr 15 an den Flug', 'Flug | 2026-06-12 06:15'],
  // Whoever is early has missed nothing.
  ['Remind me on the 24th at 6 to leave for the airport', 'Leave for the airport | 2026-06-24 06:00'],
  ['Erinnere mich am 24. um 6 an den Flug', 'Flug | 2026-06-24 06:00'],
  ['Remind me at 6 to leave for the airport', 'Leave for the airport | 2026-06-10 18:00'],
  ['Remind me tomorrow at 6 pm about the flight', 'The flight | 2026-06-11 18:00'],
  ['Remind me 3 hours before my flight at 18:00 tomorrow', 'Flight, 18:00 | 2026-06-11 15:00'],
  ['Remind me 2 hours before the flight tomorrow at 6', 'Flight, 06:00 | 2026-06-11 04:00'],
  ['Remind me two days before June 20 to pack', 'Pack, 2026-06-20 | 2026-06-18 09:00'],
  ['Erinnere mich eine halbe Stunde vor dem Termin um 17 Uhr', 'Termin, 17:00 | 2026-06-10 16:30'],
  ['Termin bei Jansen verschoben auf Donnerstag 10 Uhr, erinner mich dran', 'Termin bei Jansen | 2026-06-11 10:00'],
  ['the dentist has moved to Friday at 3pm, remind me', 'The dentist | 2026-06-12 15:00'],
  ['Erinnere mich 3 Stunden vor meinem Flug am Freitag um 10:30', 'Flug, 10:30 | 2026-06-12 07:30'],
  ['When I open the app, remind me to stretch', 'Stretch | startup'],
  ['remind me to stretch each time I open Vexora', 'Stretch | startup'],
  ['When I have been quiet for 30 minutes, remind me to drink', 'Drink | idle 30'],
  ['Wenn ich 30 Minuten nichts geschrieben habe, erinnere mich ans Trinken', 'Trinken | idle 30'],
  ['When I open the app, tell me the weather in Graz', 'Tell me the weather in Graz | startup'],
  ['Remind me to drink water every 2 hours between 9 and 17', 'Drink water | 120 09:00,17:00'],
  ['Cancel all my reminders', 'clear | Cancel all my reminders'],
  ['Lösche alle Erinnerungen', 'clear | Lösche alle Erinnerungen'],
  ['删除所有提醒', 'clear | 删除所有提醒'],
  ['Cancel the timer', 'remove | Timer'],
  ['Push the dentist reminder to 10', 'change | Dentist | 10'],
  ['What reminders do I have?', 'list'],
  ['show me my reminders', 'list'],
  ['reminders', 'list'],
  ['Welche Erinnerungen habe ich?', 'list'],
  ['¿Qué recordatorios tengo?', 'list'],
  ['Quels rappels ai-je ?', 'list'],
  ['Quali promemoria ho?', 'list'],
  ['Quais lembretes eu tenho?', 'list'],
  ['我有哪些提醒？', 'list'],
  ['Remind me to water the plants in a fortnight at 8am', 'Water the plants | 2026-06-24 08:00'],
  ['Erinnere mich in vierzehn Tagen um 8 ans Blumengießen', 'Blumengießen | 2026-06-24 08:00'],
  ['Remind me at 8 in 3 days to call Ann', 'Call Ann | 2026-06-13 08:00'],
  ['两周后八点提醒我浇花', '浇花 | 2026-06-24 08:00'],
  ['Remind me in a month at 9 to change the water filter', 'Change the water filter | 2026-07-10 09:00'],
  ['ricordami fra un mese alle 9 di fare il tagliando', 'Fare il tagliando | 2026-07-10 09:00'],
  ['remind me in a couple of weeks at 9 to renew the insurance', 'Renew the insurance | 2026-06-24 09:00'],
  ['remind me tomorrow at 11 to clean the coop instead pls', 'Clean the coop | 2026-06-11 11:00'],
  ['alarm 5.50 pls, early shift', 'Early shift | 2026-06-11 05:50'],
  ['明天九点提醒我开会,后天十点提醒我看牙', '开会 | 2026-06-11 09:00 + 看牙 | 2026-06-12 10:00'],
  // At half past two in the afternoon.
  ['just got in from nights, wake me at 4', 'Alarm | 2026-06-10 16:00'],
  ['going to sleep, wake me at 4', 'Alarm | 2026-06-10 16:00'],
  ['vou dormir, acorda-me às 16h', 'Alarme | 2026-06-10 16:00'],
  ['wake me at 5', 'Alarm | 2026-06-11 05:00'],
  ['wake me at 5 tomorrow as well', 'Alarm | 2026-06-11 05:00'],
  ['Erinner mich um 18 Uhr noch an die Steuer', 'Steuer | 2026-06-10 18:00'],
  // Who asks about a day does so before it.
  ['remind me to ask Ann about saturday', ''],
  ['Erinner mich, dass ich Sabine noch wegen Samstag fragen muss', ''],
  ['recuérdame preguntar a Ana por lo del sábado', ''],
  ['remind me to book the table for friday at 7', 'Book the table for friday at 7 | '],
  ['remind me to ask Ann about the tickets on Saturday', 'Ask Ann about the tickets | 2026-06-13 09:00'],
  // Whether that is in the afternoon, a model reads.
  ['I’m knackered, lying down. wake me at 5', ''],
  ['so, jetzt schlafen. weck mich in anderthalb stunden', ''],
  ['Delete the tea reminder', 'remove | Tea'],
  ['Lösche die Erinnerung an den Zahnarzt', 'remove | Zahnarzt'],
  ['Move the dentist reminder to Monday at 9', 'change | Dentist | Monday at 9'],
  ['Verschiebe die Erinnerung an den Tee auf 18 Uhr', 'change | Tee | 18 Uhr'],
])('%s', (text, wanted) => expect(told(text)).toBe(wanted))

// Two kinds of answer are expected. "Make it six" changes the reminder that is there, while
// "again" and "snooze" set a new one by its name: at 14:35 for five minutes, and at 14:40 where no
// time is said. A bare amount gets "later" behind it, so that "2h" is a delay and no hour of the
// day. A plural such as "my reminders" means more than this one, and gives nothing.
test.each([
  ['not tea, coffee', 'reword | Tea | Coffee'],
  ['Make it six', 'change | Tea | six'],
  ['no, at 10pm', 'change | Tea | at 10pm'],
  ['nein, um 22 Uhr', 'change | Tea | um 22 Uhr'],
  ['non, à 22h', 'change | Tea | à 22h'],
  ['mejor a las 10', 'change | Tea | a las 10'],
  ['décale de 2h', 'change | Tea | 2h later'],
  ['push it back 2 hours', 'change | Tea | 2 hours later'],
  ['verschieb das um 2 Stunden', 'change | Tea | 2 Stunden later'],
  ['no, I have a meeting at 10', ''],
  ['no', ''],
  ['no, make it tomorrow at 8', 'change | Tea | tomorrow at 8'],
  ['Lieber um halb sieben', 'change | Tea | um halb sieben'],
  ['改成六点', 'change | Tea | 六点'],
  ['again in 5 minutes', 'Tea | 2026-06-10 14:35'],
  ['Make it an hour later', 'change | Tea | an hour later'],
  ['30 Minuten früher', 'change | Tea | 30 Minuten früher'],
  ['Tell me later', ''],
  ['Snooze', 'Tea | 2026-06-10 14:40'],
  ['Snooze for half an hour', 'Tea | 2026-06-10 15:00'],
  ['In 5 Minuten nochmal', 'Tea | 2026-06-10 14:35'],
  ['cancel it', 'remove | Tea'],
  ['delete that reminder', 'remove | Tea'],
  ['cancella quel promemoria', 'remove | Tea'],
  ['cancella i promemoria', ''],
  ['delete my reminders', ''],
  ['Lösch sie wieder', 'remove | Tea'],
  ['Make it shorter', ''],
  ['Mach es kürzer', ''],
])('after a reminder, "%s" speaks of it', (text, wanted) => {
  // The reminderId on the last message is what ties the words to Tea. Its content, 'Done', names
  // nothing.
  const chat = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  // The second reading has no chat, and there the same words have to give nothing. Comparing both
  // at once shows that the order comes from the talk and not from the sentence alone.
  expect([told(text, chat), told(text)]).toEqual([wanted, ''])
})

// In the first two rows the half about the reminder names no thing, so the stamps of the other
// half are put behind its time. The third names a thing of its own, "to call Ann", and that stays
// as it is.
test.each([
  ['put stamps on the shopping list and remind me at 5', 'at 5: stamps'],
  ['setz Briefmarken auf die Liste und erinner mich um 6', 'um 6: Briefmarken'],
  ['put stamps on the shopping list and remind me at 5 to call Ann', 'at 5 to call Ann'],
])('“%s” says itself of what to remind', (message, what) => {
  // The message gives more than one deed, and the reminder is the last of them. Its block is
  // searched for the words and not compared whole, so the rest of the block may change.
  expect(deedsOf(read(message).sure).at(-1)!.block).toContain(what)
})

// What was said before tells what is meant, and a model puts it into the reminder.
test.each([
  'remind me tomorrow at 11 to post it',
  'remind me domani alle 9 to call the shop about it',
  'remind me at 12 to at least start',
  'remind me tomorrow at 9 to call',
  'remind me at 5 to take the second one',
  'rappelle-moi le deuxième demain à 9h',
  'erinner mich morgen um 9 an das zweite',
  'remind me of number 2 tomorrow at 9',
  'erinnere mich morgen um 9 an Punkt 2',
  'call him tomorrow at 5',
  'erinner mich morgen um 9, ihm zu schreiben',
  'erinner mich morgen um 9 damit anzufangen',
  'recuérdame mañana a las 9 comprarlo',
  "rappelle-moi ce soir à 21h30 de l'ouvrir au moins",
  "rappelle-moi demain à 9h d'en acheter",
  'ricordami lunedì alle 18 di prenotarlo',
  'domani alle 8 vanno ritirati, ricordamelo',
  'avvisami a mezzogiorno, se ha ancora la febbre gliela do',
  'avísame a las 12, si sigue con fiebre se lo doy',
  'lembra-me amanhã às 9 de comprá-lo',
  'lembra-me amanhã às 10 de ir buscar',
  'remind me at 6 to pick up',
  "rappelle-moi demain à 9h d'aller chercher",
  'remind me of the number on friday at 5 then',
  'erinner mich freitag um 17 uhr an die nummer dann',
  'ok remind me of the money on the 20th at 9',
  'ok remind me of the money on the 20th',
  'gut, erinner mich am 20. um 9 an das geld',
])('“%s” makes no sense by itself when it comes', (text) => {
  // Something has been said before, so "it", "the second one" or "him" can point to it. A reminder
  // with such a word would be of no use hours later, hence no sure order is wanted, even where the
  // time is plain.
  const chat = newChat('Any', { messages: [{ role: 'user', content: 'Hi', ts: 1 }, ...hello] })
  expect(told(text, chat)).toBe('')
})

// The counterpart of the table above: the talk is the same, so the wording alone decides. "The
// bins" or "la banque" has an article as "the number" has, yet together with its verb it can be
// understood at any later time.
test.each([
  ['remind me tomorrow at 9 to call Clara about the party', 'Call Clara about the party | 2026-06-11 09:00'],
  ['remind me at 8pm to take the bins out', 'Take the bins out | 2026-06-10 20:00'],
  ['remind me on friday to vote', 'Vote | 2026-06-12 09:00'],
  ['ok remind me at 8pm to take the bins out', 'Take the bins out | 2026-06-10 20:00'],
  ['remind me tomorrow at 9 about the dentist', 'The dentist | 2026-06-11 09:00'],
  ['erinner mich um 18 Uhr an den Müll', 'Müll | 2026-06-10 18:00'],
  ["rappelle-moi à 18h d'appeler la banque", 'Appeler la banque | 2026-06-10 18:00'],
  ['lembra-me às 22 de ir dormir', 'Ir dormir | 2026-06-10 22:00'],
  ['remind me at 22:00 to go to bed', 'Go to bed | 2026-06-10 22:00'],
  ['ricordami alle 18 di comprare la carne', 'Comprare la carne | 2026-06-10 18:00'],
  ['ricordami alle 18 di prendere le mele', 'Prendere le mele | 2026-06-10 18:00'],
])('“%s” needs nothing of what was said before', (text, wanted) => {
  const chat = newChat('Any', { messages: [{ role: 'user', content: 'Hi', ts: 1 }, ...hello] })
  expect(told(text, chat)).toBe(wanted)
})

// Here the words before the order are a reason. The time is clear, 14:30 plus 40 minutes is 15:10,
// but no reminder with the text "Cake's in" may be set by the words alone.
test.each([
  'infornate, avvisami tra 20 minuti',
  "cake's in, remind me in 40 min",
  'Kuchen ist drin, erinner mich in 40 Minuten',
])('“%s” tells why, and not what is to be done then', (text) => expect(told(text)).toBe(''))

// The order of the three checks matters. At first nothing has come, so "again" points to nothing,
// and the sentence has a sure order just where it names a thing itself. Then Pill is put in place,
// and the words that gave nothing before are read once more.
test('“again” is no name of a thing, whatever was said since', () => {
  const chat = newChat('Any', { messages: [{ role: 'user', content: 'Hi', ts: 1 }, ...hello] })
  expect(told('Remind me again in 10 minutes', chat)).toBe('')
  expect(told('Remind me again in 10 minutes to call Ann', chat)).toBe('Call Ann | 2026-06-10 14:40')
  // Delivered 120 000 ms ago, which is two minutes, so it counts as what has just come. "Again in
  // 10 minutes" now takes its name from it and gives 14:40.
  putReminder({ localId: 'Pill', text: 'Pill', delivered: true, deliveredAt: Date.now() - 120_000 })
  expect(told('Remind me again in 10 minutes', chat)).toBe('Pill | 2026-06-10 14:40')
})

// The words are short enough to be said of many things, so the table also holds what must not
// pass: a question, a "not yet", praise, and "done with the garden", which names another thing.
// "Later" without a time means ten minutes.
test.each([
  ['done', 'done | Tea'],
  ['erledigt!', 'done | Tea'],
  // As the button has it.
  ['Yes, done', 'done | Tea'],
  ['Fait, merci', 'done | Tea'],
  ['later', 'change | Tea | in 10 min'],
  ['Später', 'change | Tea | in 10 min'],
  ['más tarde', 'change | Tea | in 10 min'],
  // Great, and not “earlier” in Italian.
  ['Prima!', ''],
  ['done with the garden', ''],
  ['Is it done?', ''],
  ['not done yet', ''],
])('when a reminder has come, “%s” needs no model', (text, wanted) => {
  // An id20 that begins with 'due-' marks the message as a reminder that has come. The chat below
  // has a reminderId without it, which is a reminder that was merely set.
  const due = newChat('Any', { messages: [{ role: 'assistant', content: 'Tea', ts: 1, id20: 'due-Tea-1' }] })
  const set = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  // What is set for tomorrow can't be done or put off by a single word, so the same text has to
  // give nothing in the second chat.
  expect([told(text, due), told(text, set)]).toEqual([wanted, ''])
})

// The fourth part of the order names the other reminder that moves along. "Done" has no such part:
// it ticks off the last one, and Dentist stays open.
test.each([
  ['in 10 min nochmal', 'change | Tea | in 10 min | Dentist'],
  ['später', 'change | Tea | in 10 min | Dentist'],
  ['done', 'done | Tea'],
])('“%s”, where two reminders came in one minute', (text, wanted) => {
  const come = (name: string, ts: number): Message => ({ role: 'assistant', content: name, ts, id20: `due-${name}-1` })
  // Dentist and Tea come one second apart, at 90 000 and 91 000 ms. Timer came about 90 seconds
  // before them, so it isn't put off with the two.
  const messages = [come('Timer', 1), come('Dentist', 90_000), come('Tea', 91_000)]
  expect(told(text, newChat('Any', { messages }))).toBe(wanted)
})

test.each([
  ['done', 'Sow them in May.', 'done | Tea'],
  ['Erledigt, danke', 'Sow them in May.', 'done | Tea'],
  ['später', 'Sow them in May.', 'change | Tea | in 10 min'],
  // That is said of the answer.
  ['later', 'Shall I list the tools?', ''],
  ['delete it', 'Sow them in May.', ''],
  ['done with the garden', 'Sow them in May.', ''],
])('“%s” is said of the reminder that came while “%s” was being written', (text, content, wanted) => {
  const asked: Message = { role: 'user', content: 'When do I sow tomatoes?', ts: 1 }
  const due: Message = { role: 'assistant', content: 'Tea', ts: 2, id20: 'due-Tea-1' }
  const answer: Message = { role: 'assistant', content, ts: 3 }
  // Both chats hold the same three messages. Here the reminder lies between the question and its
  // answer, so the user sees it as new; in the other it had been there before the question was
  // asked. It is the place in the list that differs, the times stay as they are.
  const meanwhile = newChat('Any', { messages: [asked, due, answer] })
  const before = newChat('Any', { messages: [due, asked, answer] })
  expect([told(text, meanwhile), told(text, before)]).toEqual([wanted, ''])
})

// Of each a word is left over that is neither the time nor the thing.
test.each([
  // The time of the event isn't the one at which to remind of it.
  'Ida has dentist thursday quarter past 3, remind me in the morning',
  'the plumber comes friday at 2, remind me in the morning',
  "Ann's birthday is on friday, remind me at 9",
  'Zahnarzt am Donnerstag um 3, erinner mich morgens',
  'Wake me at 6 on weekdays except holidays',
  'Weck mich werktags um 6, außer an Feiertagen',
  'Remind me in Todoist to call Ann at 6',
  'Set two alarms',
  'Stell mir zwei Wecker für morgen',
  'me lembra às dez pras seis de buscar a Ana',
  'recuérdame de este lunes en ocho a las 10 llamar al seguro',
  'remind me at 8 and at 8 tomorrow morning to stretch',
  'remind me to phone dad in ten and then again at six',
  'remind me at 9 from Monday on to feed the cat',
  '六点提醒我接孩子,还有鸡蛋要煮多久?',
  'die Erinnerung morgen um 8 kannst du löschen',
  "cancel the 9 o'clock one and make it half past",
  'kann man hier auch Erinnerungen für jeden zweiten Montag machen',
  'dá pra pôr lembrete de 15 em 15 dias?',
  'Remind me what we said about the tax',
  'Remind me of the recipe',
  'build a countdown to june 12, my sisters wedding',
  'watch a film with me tonight at 8',
  'Cancel the tea appointment on Friday',
  'Remind me of that tomorrow',
  'Remind me how long pasta takes',
  'Remind me 10 minutes before the meeting',
  'Remind me when I get home to call Ann',
  'Remind me at five to call Ann on Friday',
  'Erinnere mich daran, was du gestern gesagt hast',
  'Remind me tomorrow 2 hours before the flight',
  'Remind me an hour before the match on Friday',
  'Weck mich eine Stunde vorher',
  'Erinnere mich am Abend davor',
  'Rappelle-moi la veille au soir',
  'Remind me to call Tom at 5 and Ann at 6',
  'Remind me to take my medicine morning and night',
  'Remind me at 25:00 to sleep',
  'Despiértame a las 6 y otra vez a las 6 y cuarto',
  'Set a timer in Python with asyncio',
  'Wake me up before you go-go',
  'I need a reminder email for my tenants by Friday',
  'This song reminds me of summer',
  'I was reminded on Friday',
  'Write a reminder mail to my tenants',
  'What is a reminder?',
  'Delete it',
  'When I open the app, it crashes',
  "When I open the app, don't remind me to stretch",
  'What happens when I open the app?',
  'Every Friday I go to the market',
  'My reminders app is broken',
  'Remind me every day at 9 but not on Sunday to take the pills',
  'Erinnere mich eine Stunde vor 17 Uhr',
  'Remind me on Monday or Wednesday at 7 to run',
  'Remind me weekly on Friday at 5 to write the report',
  'Remind me Monday in two weeks to call Ann',
  'Remind me every 15 minutes for the next 2 hours to check the oven',
  'can I get a reminder at 9 for the bins?',
  'can I get a reminder tomorrow for the bins?',
  'can the dentist reminder come on Friday instead?',
  'Kevin wrote "can you bring my drill back on Sunday at 9?", remind me of that',
])('"%s" is left to a model', (text) => expect(told(text)).toBe(''))

// The day after tomorrow is 12 June. "Meno un quarto" takes fifteen minutes off six o'clock, and
// the six is that of the evening: 18:00 less 0:15 is 17:45.
test('“alle sei meno un quarto” is a quarter to six', () => {
  expect(told('ricordami dopodomani alle sei meno un quarto di chiamare nonna')).toBe(
    'Chiamare nonna | 2026-06-12 17:45',
  )
})

// Half past four could be in two hours or in the afternoon, and an order that guesses would wake
// somebody or come too late. Half past eight is taken as the coming morning, and "pm" settles the
// matter by itself.
test.each([
  ['Erinner mich um halb fünf, den Verband zu wechseln', ''],
  ['remind me at 4.30 to change the dressing', ''],
  ['remind me at half past eight to change the dressing', 'Change the dressing | 2026-06-10 08:30'],
  ['remind me at 4.30 pm to change the dressing', 'Change the dressing | 2026-06-10 16:30'],
])('at two in the night, “%s” is %j: a model knows who is on duty', (text, order) => {
  // 00:15Z is 02:15 in Berlin and still 10 June, so the expected dates are those of the day
  // itself. The clock is moved after beforeEach has planned its reminders.
  vi.setSystemTime(Date.parse('2026-06-10T00:15:00Z'))
  expect(told(text)).toBe(order)
})

test.each([
  ['My mum set a reminder at 5 for her pills', false],
  ['I set an alarm for 6 but slept through it', false],
  ['Set a reminder for 5 to call Mum', true],
  ['Dentist on Friday at 3, set a reminder', true],
])('“%s”: ordered %s', (text, isOrder) => {
  // Just whether an order comes out is compared, so these rows hold when its text or time is
  // written differently.
  expect(told(text) !== '').toBe(isOrder)
})

// The user's words correct the model's time where they say more. "This evening at 7" makes 19:00
// of "7:00", and "halb vier" is 15:30 though the model wrote 16:30; in "halb so wild" the same
// word is no hour, and 16:30 stays. For "tonight at 2" three different dates from a model all come
// to 02:00 on 11 June, and "friday night at 1" is on Saturday the 13th.
test.each([
  ['set an alarm for 6.40 and another for 6.50', 'tomorrow 6:40', '2026-06-11 06:40'],
  ['Weck mich morgen um 5 und nochmal um halb 6', 'tomorrow 5:30', '2026-06-11 05:30'],
  ['Réveille-moi à 6h et encore à 6h15', 'tomorrow 6:15', '2026-06-11 06:15'],
  ['My train goes at 5:10 tomorrow morning, nudge me at 4:30', 'tomorrow 4:30', '2026-06-11 04:30'],
  ['wake me from my nap this evening at 7', 'today 7:00', '2026-06-10 19:00'],
  ['herinner me om 4 uur aan de was', 'today 4:00', '2026-06-10 16:00'],
  ['wake me at 4, i need a nap', '4:00', '2026-06-10 16:00'],
  ['preciso levantar às 5 amanhã, me chama', 'tomorrow 5:00', '2026-06-11 05:00'],
  ['Donnerstag um halb vier Physio', 'Thursday 16:30', '2026-06-11 15:30'],
  ['Donnerstag um vier Physio, halb so wild', 'Thursday 16:30', '2026-06-11 16:30'],
  ['we eat tomorrow at 6 pm, nudge me and Tom', 'tomorrow 6:00', '2026-06-11 18:00'],
  // The night between two days: who has written the second one has reckoned it.
  ['remind me tonight at 2 to check the twins', '2026-06-11 02:00', '2026-06-11 02:00'],
  ['remind me tonight at 2 to check the twins', 'tomorrow 2:00', '2026-06-11 02:00'],
  ['remind me tonight at 2 to check the twins', 'today 2:00', '2026-06-11 02:00'],
  ['Freitag nachts um 1 nach dem Ofen sehen', 'Saturday 1:00', '2026-06-13 01:00'],
  ['check the oven friday night at 1', 'Friday 1:00', '2026-06-13 01:00'],
])('for “%s” a model’s “%s” is %s', (clause, time, at) => {
  // A wish is looked up by its name, so one that was renamed makes this line throw rather than
  // pass unseen. The call below has two sources: the object is what a model has written, and the
  // clause is what the user has said.
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  // toEqual takes the whole of args: a time or days beside the at, which would make a series of
  // it, fails the test.
  expect(order!({ time, what: 'Any' }, clause)!.schedule!.args).toEqual({ at })
})

// The clause decides that it is a series, even where the model gives one date such as "tomorrow
// 6:30". The model's hour is kept, unless the words place it in the day: "in the evening at 8"
// makes 20:00 of 8:00, while "morning and evening at 8" names both halves and leaves 08:00.
test.each([
  ['morning! remind me every day at half six to take my tablet', 'tomorrow 6:30', '06:30'],
  ['remind me every day at half six to take my tablet', 'today 18:30', '18:30'],
  ['Finn has swimming every Wednesday at 4, half an hour before would be good', 'Wednesday 15:30', '15:30'],
  ['donnerstags hat Ida um 17 Uhr Turnen, sag mir eine Stunde vorher Bescheid', 'Thursday 16:00', '16:00'],
  ['rappelle-moi matin et soir à 8h et 20h la pilule', 'tous les jours 8:00', '08:00'],
  ['morning and evening at 8 remind me of the drops', 'every day 8:00', '08:00'],
  ['in the evening at 8 remind me of the drops', 'every day 8:00', '20:00'],
  ['remind me every monday at 8, starting with the next one, to take my tablet', 'Monday 8:00', '08:00'],
  ['rappelle-moi tous les lundis à 8h, à partir du prochain, la pilule', 'Monday 8:00', '08:00'],
])('“%s” comes every day, though a model writes “%s”', (clause, time, hour) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  // Just the time is compared here. A single reminder has an at and no time, so this also tells
  // that the order repeats.
  expect(order!({ time, what: 'take my tablet' }, clause)!.schedule!.args).toMatchObject({ time: hour })
})

// "Every 3 hours" stands in all three clauses, but it orders a series in the first alone. In the
// second it is a limit, and in the third one reminder is wanted, the next.
test.each([
  ['baby eats every 3 hours, tell me when its time', true],
  ['no more than every 3 hours, tell me when he can have more', false],
  ['shes on it every 3 hours, remind me of the next one', false],
])('of “%s” a model’s one time is the first of many: %s', (clause, isEach) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  const { args } = order!({ time: 'tomorrow 17:00', what: 'syrup' }, clause)!.schedule!
  // Three hours are 180 minutes. Where one reminder is meant the field has to be missing, so an
  // interval that was taken from the clause by mistake shows up.
  expect(args?.every_minutes).toBe(isEach ? 180 : undefined)
})

// A series with an end is written out day by day. Today's 7:00 is past at 14:30, so until 12 June
// there remain the 11th and the 12th, which makes two. "6 times" gives six dates, and without an
// end there is no list.
test.each([
  ['todos os dias 7:00 até 12 de junho', 'os comprimidos todos os dias às 7, até sexta', 2],
  ['every day 7:00 until 12 June', 'pillerne klokken 7 hver dag til fredag', 2],
  ['every day 7:00', 'pillerne klokken 7 hver dag', undefined],
  [
    'every Tuesday 17:30 from 2026-06-16, 6 times',
    'physio is immer dienstags um halb sechs ab nächster woche sechs mal',
    6,
  ],
])('what ends as a model has written, “%s”, ends then: “%s”', (time, clause, times) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  const { at } = order!({ time, what: 'pills' }, clause)!.schedule!.args!
  // The number of dates is enough here. For an endless series at is missing, and the optional
  // chain makes undefined of it, which the middle row expects.
  expect((at as string[] | undefined)?.length).toBe(times)
})

// 22 June, 29 June and 6 July are the Mondays of that span, with both ends included. The clause
// says no more than "3 times" and names no day, so the dates can come from the model's time alone,
// in whichever of the six languages it is written.
test.each([
  'every Monday 19:00, 22 June to 6 July',
  'jeden Montag 19:00 vom 22. Juni bis zum 6. Juli',
  'todas as segundas-feiras às 19:00 de 22 de junho a 6 de julho',
  'cada lunes 19:00 del 22 de junio al 6 de julio',
  'chaque lundi 19:00 du 22 juin au 6 juillet',
  'ogni lunedì 19:00 dal 22 giugno al 6 luglio',
])('a model’s “%s” begins and ends on these days', (time) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  const { schedule } = order!({ time, what: 'Course' }, 'signed up for the course, 3 times')!
  expect(schedule!.args!.at).toEqual(['2026-06-22 19:00', '2026-06-29 19:00', '2026-07-06 19:00'])
})

// The month is said once and belongs to both numbers: "12 to 14 June" is the 12th, 13th and 14th.
// A bare 12 must be taken neither for an hour nor for the one day on which it comes.
test.each([
  'every day 9:00 from 12 to 14 June',
  'every day 9:00, 12–14 June',
  'jeden Tag 9:00 vom 12. bis 14. Juni',
  'todos os dias às 9:00 de 12 a 14 de junho',
  'cada día a las 9:00 del 12 al 14 de junio',
])('a model’s “%s” comes on three days', (time) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  const { schedule } = order!({ time, what: 'Water the plants' }, 'I am away then, remind me of the plants')!
  expect(schedule!.args!.at).toEqual(['2026-06-12 09:00', '2026-06-13 09:00', '2026-06-14 09:00'])
})

test('“…, ten weeks” ends as a model has reckoned, and the year of that day is no hour', () => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  // "2028" could be read as 20:28, a second hour. That is why the year is written out here, and
  // why the time is compared below.
  const time = 'every Tuesday and Thursday 17:30 until 6 January 2028'
  const { schedule, reminderMeant } = order!(
    { time, what: 'lesson' },
    'lesson tuesdays and thursdays 17:30, ten weeks',
  )!
  // 4 January 2028 is a Tuesday and the 6th a Thursday, both days of this series. The pattern
  // accepts either as the last one, whether the end is taken from the model's date or counted from
  // the weeks.
  expect(schedule!.args).toMatchObject({ time: '17:30', until: expect.stringMatching(/^2028-01-0[46]/) })
  // isMore marks an order that the words seem to go beyond, and about which the user has to be
  // asked. "Ten weeks" is already covered by the end, so it must be missing.
  expect(reminderMeant?.isMore).toBeUndefined()
})

// The clauses run numbers together: a count of days, three hours, and in the first also "3 times a
// day". The six days must not be read as an hour, nor the hours as days.
test.each([
  'antibiotics 3 times a day 6 days at 8 13 and 20 nudge me',
  'antibiotique pour 6 jours 8h 13h et 20h je commence ce midi tu me fais sonner',
  'antibiotico sei giorni alle 8 alle 13 e alle 20 fammi suonare',
])('“%s” ends as a model has reckoned, and needs no question', (clause) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  const time = 'every day 8:00, 13:00 and 20:00 until 22 June'
  const { schedule, reminderMeant } = order!({ time, what: 'antibiotics' }, clause)!
  // Two ends are accepted. 22 June is the one the model wrote, and 16 June is the sixth day when
  // tomorrow, the 11th, is the first. The blank in the pattern asks for an hour behind the date.
  expect(schedule!.args).toMatchObject({
    time: ['08:00', '13:00', '20:00'],
    until: expect.stringMatching(/-06-(?:16|22) /),
  })
  expect(reminderMeant?.isMore).toBeUndefined()
})

// A second hour is added from the clause where the model's own hour stands there beside it: 8:00
// with "at 8 in the morning and 8 at night" gives both. The 9:00 that the user never said stays
// alone, and so does 8:00 where the 9 belongs to Ann's call. The last row isn't a series, so it
// has no time at all.
test.each([
  ['every day 8:00', 'tablets every day at 8 in the morning and 8 at night please', ['08:00', '20:00']],
  ['every day 20:00', 'le gocce alle 8 e alle 20 ogni giorno', ['08:00', '20:00']],
  ['every day 9:00', 'tablets every day at 8 and 20', '09:00'],
  ['every day 8:00', 'tablets every day at 8, Ann rings at 9', '08:00'],
  ['tomorrow 8:00', 'tablets tomorrow at 8 and 20', undefined],
])('“%s” of a small model, for “%s”, comes at %s', (time, clause, hours) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  expect(order!({ time, what: 'tablets' }, clause)!.schedule!.args!.time).toEqual(hours)
})

// Here the name tells which of the two hours is meant, "morning" or "du matin". The evening drops
// are a reminder of their own, and adding 20:00 to this one would ring twice.
test.each([
  [
    'every day 8:00',
    'morning eye drops for the cat',
    'the cat gets eye drops at 8am and 8pm every day, remind me both times',
  ],
  ['tous les jours 8:00', 'gouttes du matin', 'les gouttes tous les jours à 8h et à 20h, rappelle-moi'],
])('“%s” for the “%s” stays one hour, where each has its own reminder', (time, what, clause) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  expect(order!({ time, what }, clause)!.schedule!.args!.time).toBe('08:00')
})

// The same two numbers change places with the language: "7/3" in en-US and "3/7" in en-GB are both
// 3 July. Where a slash date is overlooked, just 9:00 is left, and that would be an hour of the
// nearest day instead of a date in July.
test.each([
  ['3/7 9:00', 'dentiste 3/7 9h', 'fr-FR', '2026-07-03 09:00'],
  ['03/07/2026 9:00', 'dentiste 3/7 9h', 'fr-FR', '2026-07-03 09:00'],
  ['7/22 9:00', 'dentist on 7/22 at 9', 'en-US', '2026-07-22 09:00'],
  ['7/3 9:00', 'dentist on 7/3 at 9', 'en-US', '2026-07-03 09:00'],
  ['3/7 9:00', 'dentist on 3/7 at 9', 'en-GB', '2026-07-03 09:00'],
])('“%s”, which a model writes for “%s” in %s, is no hour of today', (time, clause, language, at) => {
  // The languages of the browser are replaced through the getter, so that each row can have its
  // own order of day and month.
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue([language])
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  expect(order!({ time, what: 'dentist' }, clause)!.schedule!.args!.at).toBe(at)
})

// "Once a week" holds a number, and "the other days" sounds like a second series. Neither goes
// beyond the model's "every Sunday 9:00", so no question may follow.
test.each([
  'vitamin D once a week, on sunday morning',
  'vitamina D uma vez por semana, ao domingo de manhã',
  'vitamine D une fois par semaine, le dimanche matin',
  'and on the other days at 9',
  'und an den andern tagen um 9',
  'y los demás días a las 9',
])('“%s” is every Sunday, and needs no question', (text) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  expect(order!({ time: 'every Sunday 9:00', what: 'Vitamin D' }, text)!.reminderMeant?.isMore).toBeUndefined()
})

// "Brown one this week, green next" means every second week for one bin. An order for every 2
// weeks covers that; one for every Monday would come twice as often as wanted, and is marked so
// that the user is asked.
test.each([
  ['every 2 weeks on Monday 19:00', undefined],
  // A small model has left out the half of it.
  ['every Monday 19:00', true],
])('“%s”, of bins that take turns, has to be asked about: %s', (time, isMore) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  const { reminderMeant } = order!({ time, what: 'brown bin' }, 'tuesdays. brown one this week, green next')!
  expect(reminderMeant?.isMore).toBe(isMore)
})

// An alarm may be a clock that somebody wants to buy, or a company to ring. Then six o'clock is in
// the evening, 18:00, as it is for other reminders. Where the alarm itself is ordered, the same
// "tomorrow at 6" is 06:00.
test.each([
  [
    "I'll need a nudge tomorrow at six, the alarm clock wants buying",
    'tomorrow at 6',
    'Buy the alarm clock',
    '11 18:00',
  ],
  ['Ping me today at seven, the alarm company closes then', '7:00', 'Call the alarm company', '10 19:00'],
  [
    'Der Wecker ist kaputt, gib mir morgen um 6 einen Stups, einen neuen zu kaufen',
    '6:00',
    'Wecker kaufen',
    '11 18:00',
  ],
  ['set an alarm for tomorrow at 6 for the bread', 'tomorrow at 6', 'Bread alarm', '11 06:00'],
  ['i need an alarm tomorrow at 6', 'tomorrow at 6', 'Alarm', '11 06:00'],
])('of “%s” an alarm is only what is to ring', (clause, time, what, at) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  const { schedule, reminderMeant } = order!({ time, what }, clause)
  expect(schedule!.args).toEqual({ at: `2026-06-${at}` })
  // The table has no column for the alarm: the flag is derived from the hour. A new row with an
  // alarm at another hour than 06:00 would need a column of its own here.
  expect(Boolean(reminderMeant?.isAlarm)).toBe(at.endsWith('06:00'))
})

// In "12/15/2026" the 15 can be no month, so the date is certain. "03/04/2027" may be either, and
// then at stays empty; falling back to 09:00 alone would set a reminder for a day that nobody has
// named. "In 1.5 hours" is 14:30 and ninety minutes, 16:00.
test.each([
  ['2026-12-13T09:00:00', ['2026-12-13 09:00']],
  ['12/15/2026 9:00 AM', ['2026-12-15 09:00']],
  ['in 1.5 hours', ['2026-06-10 16:00']],
  ["New Year's Eve 22:00", ['2026-12-31 22:00']],
  ['Monday 9:00, Wednesday 10:30', ['2026-06-15 09:00', '2026-06-17 10:30']],
  ['Monday, Wednesday 9:00', ['2026-06-15 09:00', '2026-06-17 09:00']],
  // Nobody can tell which of the two is the month, and the hour alone would be today.
  ['03/04/2027 09:00', [undefined]],
])('however a model writes it, “%s” is %s', (time, at) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  // One date comes as a string and several as a list. Putting it into a list and flattening that
  // makes both alike, and a missing at becomes [undefined].
  expect([order!({ time, what: 'Any' }, 'Any')!.schedule!.args!.at].flat()).toEqual(at)
})

// "Before" needs an event with a date. 20 June less two days is 18 June, at 09:00 since no hour is
// said. "In 2 days" counts from now and keeps its hour, 14:30 on the 12th. The four rows with null
// name an event without its day.
test.each([
  ['two days before', null],
  ['two days before my exam at 9', null],
  ['deux jours avant la sortie', null],
  ['eine Stunde vorher', null],
  ['two days before 20 June', '2026-06-18 09:00'],
  ['in 2 days', '2026-06-12 14:30'],
])('a model’s “%s” counts from the trip, and from now only where it says so', (time, at) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  // Where there is nothing to count from, args has to be empty. The order itself is still there,
  // so the reminder isn't lost and its time can be asked for.
  expect(order!({ time, what: 'Trip' }, 'Any')!.schedule!.args).toEqual(at ? { at } : {})
})

// 15:00 less 20 minutes is 14:40, whether the model writes the hour of the event, the distance or
// the finished time. The hour of the event then moves into the text, "Dentist, 15:00", as the
// reminder comes earlier. Where both times are wanted, or the model's 8:00 is neither of them, the
// time stays as written and the text gets no hour.
test.each([
  ['dentist on thursday at 15:00, remind me 20 min before', 'thursday 15:00', '11 14:40', 'Dentist, 15:00'],
  ['dentist on thursday at 15:00, remind me 20 min before', '20 minutes before', '11 14:40', 'Dentist, 15:00'],
  ['Zahnarzt Donnerstag um 15 Uhr, 20 min vorher erinnern', 'Donnerstag 14:40', '11 14:40', 'Dentist, 15:00'],
  // Both are wanted, or another one.
  ['remind me of the dentist thursday at 15:00 and 20 min before', 'thursday 15:00', '11 15:00', 'Dentist'],
  ['dentist on thursday at 15:00, remind me 20 min before', 'thursday 8:00', '11 08:00', 'Dentist'],
  ['rappelle-moi le dentiste à 18 h', '18 h', '10 18:00', 'Dentist'],
])('of “%s”, the reminder that a model sets for “%s” comes at %s: %s', (clause, time, at, text) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  expect(order!({ time, what: 'dentist' }, clause)!.schedule).toMatchObject({ args: { at: `2026-06-${at}` }, text })
})

test('an hour that the name of a reminder holds isn’t told twice', () => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  // Two hours before 11 is 9:00, so the model has already reckoned the time. Its name for the
  // reminder ends in "delle 11", and the text would otherwise get ", 11:00" behind it as well.
  const found = { time: 'Saturday 9:00', what: 'fiori per il matrimonio delle 11' }
  const { schedule } = order!(found, 'il matrimonio è sabato alle 11, ricordamelo due ore prima')!
  expect(schedule).toMatchObject({ args: { at: '2026-06-13 09:00' }, text: 'Fiori per il matrimonio delle 11' })
})

// The zero in front carries the meaning: 06:00 is fixed as an hour of the morning, while 6:00
// leaves the half of the day open. "Early tomorrow" settles it, even where it is said of the
// errand. "Más temprano" is "earlier" and says nothing about the morning.
test.each([
  ["i'll drop it off early tomorrow, tell me at six", '06:00'],
  ['se la dejo mañana temprano, avísame a las seis', '06:00'],
  // Then the former hour tells it.
  ['i’ll drop it off tomorrow, tell me at six', '6:00'],
  ['más temprano mañana, a las seis', '6:00'],
])('“%s”, for which a model writes “tomorrow 6:00”, is at %s', (clause, hour) => {
  expect(movedAsWritten('tomorrow 6:00', clause)).toBe(`tomorrow ${hour}`)
})

test('what a model orders of something that is not there goes on, so that the answer can say so', () => {
  // Builds the order by hand and leaves read out, since a model's fields are to be tested. The
  // clause 'Any' gives no word that could correct them.
  const ordered = (name: string, found: Found) =>
    deedOf({ wish: wishes.find((one) => one.name === name)!, found, clause: 'Any' }).understanding
  const moved = ordered('planned', { what: 'yoga', way: 'move', time: 'friday 9' })
  // No reminder is called yoga. The name goes on in place of an id, and so does the time as it was
  // written, instead of an empty order.
  expect(moved.reminderOrder).toEqual({ wants: 'change', task: 'yoga', when: 'friday 9' })
  const everyThird = ordered('reminder', { what: 'water the plants', time: 'every 3 days at 9' })
  // "Every 3 days" fits no list of weekdays, so it travels as a step of its own beside the hour.
  expect(everyThird.schedule?.args).toMatchObject({ time: '09:00', step: { count: 3, of: 'day' } })
  const untimed = ordered('routine', { what: 'headlines', time: '' })
  // A routine without a time keeps its text and gets empty args. The kind is 'task' here, as the
  // headlines have to be fetched and not merely said.
  expect(untimed.schedule).toEqual({ kind: 'task', text: 'Headlines', args: {} })
})

// The kind is what matters. With 'say' the app repeats what the user has given it; with 'task' it
// has to find something out, so the text keeps its "tell me". "That joke" needs finding although
// it begins with "that", as "that the bin has to go out" does.
test.each([
  ['Every Monday at 9 tell me that the bin has to go out', 'say: The bin has to go out'],
  ['Chaque lundi à 9h dis-moi que la poubelle doit sortir', 'say: La poubelle doit sortir'],
  ['Every day at 7pm tell me to water the plants', 'say: Water the plants'],
  // What is to be done has no form of its own there: a model finds it.
  ['Jeden Montag um 9 sag mir, dass die Mülltonne raus muss', ''],
  ['Every day at 8 tell me that joke about cats', 'task: Tell me that joke about cats'],
  ['Jeden Morgen um 7 sag mir das Wetter', 'task: Sag mir das Wetter'],
])('“%s” reminds of what the user knows, and finds out what they don’t: %s', (text, planned) => {
  const orders = read(text).sure.map((order) => deedOf(order).understanding.schedule)
  // Prints kind and text. Where no sure order was read the list is empty and join gives '', which
  // is what the German row about the bin expects.
  expect(orders.map((one) => `${one?.kind}: ${one?.text}`).join()).toBe(planned)
})

test.each([
  ...['Notify me if flight BA117 is delayed', 'Ping me when KQ100 has landed', 'Track flight LH400'],
  ...['Benachrichtige mich, wenn Flug LH400 Verspätung hat', 'Avísame si el vuelo IB3166 se retrasa'],
])('“%s” watches the flight and asks for no time', (text) => {
  // The whole list is compared, so a reminder read beside the watch would fail here. "Notify me"
  // and "ping me" could well be taken for one.
  expect(read(text).sure.map(({ wish }) => wish.name)).toEqual(['watch'])
})

test.each([
  ...['Is flight KQ100 delayed?', 'Write a mail that flight BA117 was delayed', 'Flight BA117 was delayed'],
  ...['Let me know if the WH1000 gets cheaper'],
  'Remind me tomorrow at 9 to ask whether flight BA117 is delayed',
])('“%s” watches nothing by its words', (text) => {
  // This asks for less than the table above: other wishes are allowed. The last row is in truth a
  // reminder that mentions a flight, and "WH1000" has the shape of a flight number without being
  // one.
  expect(read(text).sure.map(({ wish }) => wish.name)).not.toContain('watch')
})

// The wish used here is the one for planned reminders. None of those is about juggling, so the
// order turns to the goal "Learn to juggle", which is named differently from "the juggling goal",
// and moving it means extending it.
test('a goal that a model takes for a reminder gets its new day', () => {
  createGoal104(state.goals104, { title: 'Learn to juggle' }, 1)
  const found = { what: 'the juggling goal', way: 'move', time: 'by two months' }
  const wish = wishes.find(({ name }) => name === 'planned')!
  expect(deedOf({ wish, found, clause: 'Push the juggling goal out by two months' }).understanding).toMatchObject({
    intent: 'goal_action',
    goal104: { action: 'extend', timeframe: 'by two months' },
  })
})

test('a series that nobody has ticked last week is still the one that is moved, and no goal of a like name', () => {
  createGoal104(state.goals104, { title: 'Marathon van Antwerpen' }, 1)
  plan('Speech schrijven voor de trouw')
  const rule = { kind: 'weekly', days: [2, 4], h: 18, mi: 30 }
  // 18:30 in Berlin on Thursday 4 June, six days ago, as if nobody had ticked it. In isLongOver
  // this age would rule out a one-time reminder, where more than three hours are enough; a series
  // stays in the choice. The goal with "Marathon" and the speech with "voor de" share words with
  // the name and must not win.
  const nextTs = Date.parse('2026-06-04T16:30:00Z')
  putReminder({
    localId: 'run',
    kind: 'reminder',
    text: 'Trainen voor de marathon',
    rule,
    nextTs,
    done: false,
  } as never)
  const found = { what: 'trainen voor de marathon', way: 'move once', time: 'Friday 18:30' }
  const wish = wishes.find(({ name }) => name === 'planned')!
  const clause = 'training van morgen wordt vrijdag, enkel deze week'
  expect(deedOf({ wish, found, clause }).understanding).toMatchObject({
    reminderOrder: { wants: 'change', task: 'run' },
  })
})

test('the address alone is the page to watch, where the app has just asked for it', () => {
  // watchedNowhere keeps the wish that still lacks its page. The next message has to supply
  // nothing but the address.
  const asks = {
    role: 'assistant' as const,
    content: 'Which page?',
    ts: 1,
    watchedNowhere: 'Watch the price of the bike',
  }
  const chat = newChat('Any', { messages: [asks] })
  const orderOf = (text: string) => read(text, chat).sure.map((order) => deedOf(order, chat).understanding.watchOrder)
  expect(orderOf('shop.example/bike')).toMatchObject([{ url: 'https://shop.example/bike', wish: { kind: 'price' } }])
  // Inside a question the address is what the user asks about, and no answer to the app.
  expect(orderOf('What is shop.example about?')).toEqual([])
})

test.each([
  ['when a build is done', 'schreib „Bitte prüfen“', 'Bitte prüfen', 'build.finished'],
  ['immer wenn eine Webseite fertig ist', 'check it', 'Check it', 'build.finished'],
])('“%s” is no time of the day, but a rule that posts its message then', async (time, what, message, event) => {
  const chat = newChat('Site')
  const routine = wishes.find(({ name }) => name === 'routine')!
  // What the model took for a routine gives no schedule here. Instead own names another wish and
  // the fields for it, so the order is handed on.
  const { wish, found } = routine.order!({ time, what }, time, chat).own!
  // act carries it out and is awaited, since the rule has to be in the list before it is compared.
  // The event comes from the words of the time: a finished build or web page is 'build.finished'.
  await wishes.find(({ name }) => name === wish)!.act!(found, chat)
  expect(state.hooks147.list).toMatchObject([{ message, event, action: 'post' }])
})

test.each([
  [{ way: 'move', time: 'in 5 minutes' }, 'just'],
  [{ way: 'done' }, 'just'],
  [{ way: 'move', time: 'tomorrow 4:45' }, 'Nap'],
])('of two alarms with one name, %j is said of the one that is meant', (found, task) => {
  // Two reminders are now called Nap: this one waits for tomorrow at 09:00, and the one put in
  // below came a minute ago. The clause "so be it" helps with neither, so the order alone decides.
  // Ticking off and a time counted from now belong to what has just rung, while "tomorrow 4:45"
  // moves the one to come.
  plan('Nap')
  putReminder({ localId: 'just', text: 'Nap', delivered: true, deliveredAt: Date.now() - 60_000 })
  const { order } = wishes.find(({ name }) => name === 'planned')!
  expect(order!({ what: 'nap', ...found }, 'so be it').reminderOrder?.task).toBe(task)
})

// A model may call the reminder by a name of its own, and asToldLast then takes the one told last.
// Ending is treated more strictly than moving: Tea hasn't come yet, so "done" or "delete" with a
// strange name keeps that name and touches nothing. Moving can be undone by another move, and goes
// to Tea.
test.each([
  [{ way: 'done' }, 'antibiotics'],
  [{ way: 'delete' }, 'antibiotics'],
  [{ way: 'move', time: 'tomorrow 9:00' }, 'Tea'],
])('what is ended by a name that no reminder has, %j, is not the one that was set last', (found, task) => {
  const set = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  const { order } = wishes.find(({ name }) => name === 'planned')!
  const { reminderOrder } = order!({ what: 'antibiotics', ...found }, 'took it with a coffee', set)
  expect(reminderOrder?.task).toBe(task)
})

// The first rows correct the time that was just set, and a mere day is enough for that. "No,
// thursday is no good" names a day as well, but refuses it. With "all" at the end or the beginning
// more is meant than the one reminder, so nothing is sure there.
test.each([
  ['no, at 9', 'change | Tea | at 9'],
  ['hmm no thursday was fine', 'change | Tea | thursday'],
  ['nee donnerstag war doch gut', 'change | Tea | donnerstag'],
  ['no, thursday is no good', ''],
  // These say which one isn't needed.
  ["I don't need the one at 9", ''],
  ['no necesito el de las 9', ''],
  ['ich brauch nicht den um 9', ''],
  ['and stop the one at 9', ''],
  ['und stopp die um 9', ''],
  ['cancel the one at 9', ''],
  ['10 min früher alle', ''],
  ['all of them 10 minutes earlier', ''],
])('right after a reminder was set, “%s” is “%s”', (text, wanted) => {
  const set = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  expect(told(text, set)).toBe(wanted)
})

// A day alone takes the hour of Tea, 18:30, and an hour alone takes the day, so "and at 9 too" is
// 21:00 today. Both may be given anew, as in "friday at 8". In Spanish "igual mañana" is "maybe
// tomorrow", while "mañana igual" is "tomorrow the same", so the order of the words decides.
test.each([
  ['same again tomorrow pls', 'Tea | 2026-06-11 18:30'],
  ['the same on friday at 8', 'Tea | 2026-06-12 08:00'],
  ['y el viernes a la misma hora también', 'Tea | 2026-06-12 18:30'],
  ['anche domani e dopodomani', 'Tea | 2026-06-11 18:30,2026-06-12 18:30'],
  ['morgen auch', 'Tea | 2026-06-11 18:30'],
  ['tomorrow too', 'Tea | 2026-06-11 18:30'],
  ['mañana igual', 'Tea | 2026-06-11 18:30'],
  ['freitag auch, da aber um 17 uhr', 'Tea | 2026-06-12 17:00'],
  ['igual mañana', ''],
  ['anche alle 20', 'Tea | 2026-06-10 20:00'],
  ['and at 9 too', 'Tea | 2026-06-10 21:00'],
  // It may be moved there, asked about, or said of something else.
  ['same time tomorrow', ''],
  ['tomorrow too?', ''],
  ['tomorrow is hot too', ''],
  ['the same for Ben tomorrow', ''],
])('of a reminder that was just set for this evening, “%s” is “%s”', (text, wanted) => {
  const nextTs = Date.parse('2026-06-10T16:30:00Z')
  // Put under the id of the Tea that was planned before the test, now for 18:30 this evening;
  // 16:30Z is that hour in Berlin.
  putReminder({ localId: 'Tea', text: 'Tea', rule: { kind: 'once', at: '2026-06-10 18:30' }, nextTs } as never)
  const set = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  // The same message, but marked as a list. There Tea was shown and not set, so "tomorrow too"
  // must not add a second one.
  const listed = newChat('Any', { messages: [{ ...set.messages[0]!, isListed: true }] })
  expect([told(text, set), told(text, listed)]).toEqual([wanted, ''])
})

test('who has thanked for a reminder still speaks of it: “ah, y mañana igual”', () => {
  const nextTs = Date.parse('2026-06-10T16:30:00Z')
  putReminder({ localId: 'Tea', text: 'Tea', rule: { kind: 'once', at: '2026-06-10 18:30' }, nextTs } as never)
  // Thanks and a reply stand between the reminder and the new wish. Neither names a thing, so Tea
  // is still what the talk is about, though the last message has no reminderId.
  const said = [
    { role: 'assistant', content: 'Hecho', ts: 1, reminderId: 'Tea' },
    { role: 'user', content: 'gracias guapa', ts: 2 },
    { role: 'assistant', content: '¡De nada!', ts: 3 },
  ] as Message[]
  expect(told('ah, y mañana igual', newChat('Any', { messages: said }))).toBe('Tea | 2026-06-11 18:30')
})

// One day is left out and the series goes on, so the order is 'skip' and not 'remove'. "Not
// tonight" brings no day into the order, as the next one is this evening's. "Til saturday" becomes
// a date, the 13th. A longer reason behind the words makes the reading unsure, and "not in the
// evening" could be about the hour.
test.each([
  ['not today', 'skip | Tea | today'],
  ['heute nicht', 'skip | Tea | heute'],
  ['not tonight', 'skip | Tea'],
  ['not in the evening', ''],
  ['oggi no', 'skip | Tea | oggi'],
  ['skip it til saturday', 'skip | Tea | until 2026-06-13'],
  ['not today, I have a cold and the gym is closed', ''],
])('of what comes each day, “%s” is “%s”', (text, wanted) => {
  // The seven days make it daily, and nextTs is today at 18:30, so today's is still to come.
  const rule = { kind: 'weekly', time: '18:30', days: [1, 2, 3, 4, 5, 6, 7] }
  putReminder({ localId: 'Tea', text: 'Tea', rule, nextTs: Date.parse('2026-06-10T16:30:00Z') })
  const set = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  expect(told(text, set)).toBe(wanted)
})

// Today's has come already, and "not today" is now said of that one. A short reason may follow
// here. "Tomorrow at 9" makes a change of it, but "call Ann" is a wish of its own, which no skip
// may swallow.
test.each([
  ['heute nicht, bin platt', 'skip | Tea | heute'],
  ["pas ce soir, j'ai mal au ventre", 'skip | Tea'],
  ['not today, tomorrow at 9', 'change | Tea | tomorrow at 9'],
  ['not today, call Ann', ''],
])('once it has come, “%s” is “%s”', (text, wanted) => {
  const rule = { kind: 'weekly', time: '18:30', days: [1, 2, 3, 4, 5, 6, 7] }
  // The next one is tomorrow at 18:30, since today's is over. The due id on the message below says
  // that it has just come.
  putReminder({ localId: 'Tea', text: 'Tea', rule, nextTs: Date.parse('2026-06-11T16:30:00Z') })
  const come = { role: 'assistant', content: 'Tea', ts: 1, reminderId: 'Tea', id20: 'due-Tea' } as const
  expect(told(text, newChat('Any', { messages: [come] }))).toBe(wanted)
})

test('“last one, thank god”, said of what has just come, ends none of those to come', () => {
  const ahead = Date.parse('2026-06-17T09:00:00Z')
  const rule = { kind: 'once', at: { y: 2026, mo: 6, d: 17, h: 11, mi: 0 } }
  // Two more reminders lie ahead, on 17 June at 11:00, and both were set in this talk. "Last one"
  // could be taken for the last in that row by its place.
  for (const localId of ['Parade', 'Lunch']) putReminder({ localId, text: localId, rule, nextTs: ahead })
  putReminder({ localId: 'Tea', text: 'Tea', rule, nextTs: null, delivered: true, deliveredAt: Date.now() })
  const line = (reminderId: string) => ({ role: 'assistant', content: 'Done', ts: 1, reminderId }) as const
  // The lines stand in the order in which they were said, and just the one of Tea has a due id. It
  // is the last, so "done" has to end Tea and leave Parade and Lunch.
  const chat = newChat('Any', { messages: [line('Parade'), line('Lunch'), { ...line('Tea'), id20: 'due-Tea-1' }] })
  const { order } = wishes.find(({ name }) => name === 'planned')!
  const { reminderOrder } = order!({ what: 'Tea', way: 'done' }, 'both asleep. last one thank god', chat)
  expect(reminderOrder).toMatchObject({ wants: 'done', task: 'Tea' })
})

test.each([
  [2, '2026-06-10 17:00'],
  [0, undefined],
])('“tea done, and remind me to buy some at 5” comes once, and behind what it has set as often', (ts, at) => {
  const rule = { kind: 'weekly', time: '18:30', days: [1, 2, 3, 4, 5, 6, 7] }
  // Created at 1, which is what the ts of the user's message is measured against. At 2 the message
  // is younger: Tea was there before, "done" ticked it off, and the purchase comes once. At 0 the
  // message is older: it has set the series itself, and what follows in it is meant as often.
  putReminder({ localId: 'Tea', text: 'Tea', rule, createdAt: 1, nextTs: Date.parse('2026-06-10T16:30:00Z') })
  const text = 'remind me to buy some at 5'
  const done = { role: 'assistant', content: 'Done', ts: 3, reminderId: 'Tea' } as const
  const chat = newChat('Any', { messages: [{ role: 'user', content: `tea done, and ${text}`, ts }, done] })
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  // The order is searched as text. A single time has to show its date, 17:00 today; a series shows
  // the key of its days, which a one-time order doesn't have.
  expect(JSON.stringify(order!({ time: '17:00', what: 'buy some' }, text, chat))).toContain(at ?? '"days"')
})

test('“Same again tomorrow” keeps the hour of what has come and is done', () => {
  const rule = { kind: 'once', at: { y: 2026, mo: 6, d: 10, h: 18, mi: 30 } }
  // With nextTs null the hour can be had from the rule alone, whose at is given in parts here: h
  // 18 and mi 30. Being done takes it out of the waiting ones, and still it has to be found.
  putReminder({ localId: 'Tea', text: 'Tea', rule, nextTs: null, delivered: true, done: true })
  const set = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  expect(told('same again tomorrow', set)).toBe('Tea | 2026-06-11 18:30')
})

test('“Tomorrow, same time” is no name of a reminder', () => {
  const nextTs = Date.parse('2026-06-10T16:30:00Z')
  putReminder({ localId: 'Tea', text: 'Tea', rule: null, nextTs } as never)
  const set = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  // The model has put "même heure" where the name belongs. The text must become Tea, and the hour
  // comes from it as well: 16:30Z is 18:30.
  const { schedule } = order!({ time: 'demain', what: 'même heure' }, 'oui demain même heure', set)!
  expect(schedule).toMatchObject({ text: 'Tea', args: { at: '2026-06-11 18:30' } })
  // It has come.
  vi.setSystemTime(nextTs + 60_000)
  // The clock now stands a minute behind the reminder's time, so the 18:30 is taken from what is
  // past. "She's out" before it is a statement and does no harm, while a question before it may be
  // what the words belong to.
  expect(told('tomorrow, same time', set)).toBe('Tea | 2026-06-11 18:30')
  expect(told("she's out, tomorrow same time", set)).toBe('Tea | 2026-06-11 18:30')
  expect(told('is she out? tomorrow same time', set)).toBe('')
})

// A small model also fills the fields where nothing was ordered. "No sorry" and "sourdough" are
// scraps of the talk, and as a new text "sourdough" would lose what is to be done with the bread.
// "Take the rolls out" is a whole deed, "1 Tablette" changes the amount, and "stop" is fine where
// the user has said "remind me to stop".
test.each([
  ['reminder', { time: '13th', what: 'no sorry' }, 'no sorry the 13th', false],
  ['reminder', { time: 'today 17:00', what: 'stop' }, 'remind me to stop at 5', true],
  ['reminder', { time: 'today 17:00', what: 'fix it' }, 'fix it at 5', true],
  ['planned', { what: 'Take the bread out', way: 'reword', time: 'sourdough' }, "it's sourdough, my first", false],
  ['planned', { what: 'Take the bread out', way: 'reword', time: 'take the rolls out' }, 'rolls, I mean', true],
  ['planned', { what: '2 Tabletten', way: 'reword', time: '1 Tablette' }, 'der Arzt sagt nur noch eine', true],
  ['planned', { what: '取快递，买点水果', way: 'reword', time: '买点水果' }, '我老公已经取了，水果还是要买', true],
  ['planned', { what: '取快递', way: 'reword', time: '黑麦面包' }, '是黑麦的', false],
  ['planned', { what: 'Call the dentist', way: 'reword', time: 'kids’ dentist' }, "it's the kids' dentist", true],
])('a weak model’s %s %j for “%s” may be meant: %s', (name, found, message, isSo) => {
  const chat = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  expect(wishes.find((wish) => wish.name === name)!.isPossible!(found, message, chat)).toBe(isSo)
})

test.each([
  ['and friday too, they always lose it', '2026-06-12 09:00'],
  ['move it to friday too', undefined],
])('where a model moves the reminder that was just set, “%s” sets another one: %s', (clause, at) => {
  // Tea is tomorrow at 09:00 here, and Friday takes this hour over.
  putReminder({
    localId: 'Tea',
    text: 'Tea',
    rule: null,
    nextTs: Date.parse('2026-06-11T07:00:00Z'),
  })
  const set = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  const { order } = wishes.find(({ name }) => name === 'planned')!
  // A schedule beside the model's "move" means a new reminder, and the old one stays. With "move
  // it" the user has said the verb, so "too" doesn't turn the move into an addition, and no
  // schedule is expected.
  expect(order!({ what: 'Tea', way: 'move', time: 'friday' }, clause, set)!.schedule?.args?.at).toBe(at)
})

test('“Can you make it 10 instead” may be said of the reminder before a question between', () => {
  const talk = (text: string, more: Message[] = []) =>
    read(
      text,
      newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }, ...more] }),
    )
  const between: Message[] = [{ role: 'user', content: 'Which tent is good?', ts: 2 }, ...hello]
  // This looks at the likely wishes and not at the sure ones: a model decides, and has to be
  // offered the planned reminders for it. Reading too little here would keep it from moving Tea at
  // all.
  const isNear = (text: string, more?: Message[]) => talk(text, more).likely.some(({ name }) => name === 'planned')
  expect(isNear('can you make it 10 instead', between)).toBe(true)
  expect(isNear('which one is lighter?', between)).toBe(false)
  // Three questions with their answers, six messages, lie between. By then "it" is hardly the
  // reminder.
  expect(isNear('can you make it 10 instead', [...between, ...between, ...between])).toBe(false)
})

// Two reminders share one name, and the model has added the day to tell them apart. twinMeant
// reads the day out of "Fetch the kids on Thursday" and takes the one that comes then. The clause
// may speak of something else, as in the last row.
test.each([
  ['my wife takes thursday', 'Fetch the kids on Thursday', 'Thu'],
  ['quinta vai o pai', 'Fetch the kids na quinta', 'Thu'],
  ['all of them 10 minutes earlier', 'Fetch the kids on Friday', 'Fri'],
])('for “%s”, a model means one of two by its day: “%s”', (clause, what, task) => {
  for (const thing of things) dropReminder(thing)
  // Both are at 09:00, which is 07:00Z, so the hour can't tell them apart and the day has to.
  for (const [localId, d] of Object.entries({ Thu: 11, Fri: 12 })) {
    const rule = { kind: 'once', at: { y: 2026, mo: 6, d, h: 9, mi: 0 } }
    putReminder({ localId, text: 'Fetch the kids', rule, nextTs: Date.parse(`2026-06-${d}T07:00:00Z`) } as never)
  }
  const { order } = wishes.find(({ name }) => name === 'planned')!
  expect(order!({ what, way: 'delete' }, clause)!.reminderOrder).toMatchObject({ wants: 'remove', task })
  for (const id of ['Thu', 'Fri']) dropReminder(id)
})

test('a model’s own name for a reminder is that of none that is named less by it', () => {
  for (const thing of things) dropReminder(thing)
  const [maths, french] = ['Do my maths hw', 'Do my French homework']
  for (const text of [maths, french]) putReminder({ localId: text, text, done: false } as never)
  const chat = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: french }] })
  const { order } = wishes.find(({ name }) => name === 'planned')!
  const taskOf = (what: string) => order!({ what, way: 'delete' }, 'actually swap them', chat)!.reminderOrder!.task
  // "maths homework" shares one word with either title, "maths" or "homework". isRatherOther sees
  // that another reminder fits as well as the one told last, so the name stays as written.
  // "Evening alarm" shares none with the maths one, and so the last told, the French homework, is
  // meant.
  expect([taskOf('maths homework'), taskOf('evening alarm')]).toEqual(['maths homework', french])
  for (const text of [maths, french]) dropReminder(text!)
})

// The clause outweighs the model's "Call Ann" where it names a day and nothing else. In "Ann is
// ill, scrap thursday" Ann is named, so she is meant. The flight in the last row is no reminder at
// all, and its name goes on unchanged instead of deleting what happens to come on Friday.
test.each([
  ['and the one on Thursday', 'on Thursday'],
  ['den am Donnerstag brauch ich nicht', 'am Donnerstag'],
  ['and the one on Friday', 'Milk'],
  ['Ann is ill, scrap thursday', 'Call Ann'],
  // No reminder is meant, though one comes on that day.
  ['storniere meinen Flug am Freitag', 'flight', 'flight'],
])('of “%s” a model’s order to delete a reminder deletes “%s”', (clause, task, what = 'Call Ann') => {
  for (const thing of things) dropReminder(thing)
  // Two come on Thursday and one on Friday. "The one on Friday" is therefore Milk, while Thursday
  // leaves a choice: the day itself becomes the task, so that the user can be asked.
  for (const [text, d, h] of [
    ['Call Ann', 11, 9],
    ['Call Ben', 11, 10],
    ['Milk', 12, 9],
  ] as const)
    putReminder({
      localId: text,
      text,
      rule: { kind: 'once', at: { y: 2026, mo: 6, d, h, mi: 0 } },
      done: false,
    } as never)
  const { order } = wishes.find(({ name }) => name === 'planned')!
  expect(order!({ what, way: 'delete' }, clause)!.reminderOrder).toMatchObject({ wants: 'remove', task })
})

// One "remind me" covers both halves, and the later half borrows what it lacks: "again at 7" takes
// the pills. The orders stand as spoken, even where the second comes first by date. "Wed at 9" is
// the 17th, because today is Wednesday and 9 is past; "mercoledì alle 17" is still today. A
// question, a quotation or news for Tom must order nothing.
test.each([
  [
    'remind me wed at 9 to email Tom and thurs at 9 to send the form',
    'Email Tom | 2026-06-17 09:00 + Send the form | 2026-06-11 09:00',
  ],
  [
    'remind me to call Lea at 5 and send the form at 6',
    'Call Lea | 2026-06-10 17:00 + Send the form | 2026-06-10 18:00',
  ],
  [
    'ricordami mercoledì alle 17 la riunione e giovedì alle 17 il calcetto',
    'La riunione | 2026-06-10 17:00 + Il calcetto | 2026-06-11 17:00',
  ],
  [
    'dentist tomorrow 9am, haircut friday 4pm, remind me of both',
    'Dentist | 2026-06-11 09:00 + Haircut | 2026-06-12 16:00',
  ],
  ['set a timer 5 min for tea and 12 min for pasta', 'Tea | 2026-06-10 14:35 + Pasta | 2026-06-10 14:42'],
  [
    'remind me to take my pills at 5, and again at 7',
    'Take my pills | 2026-06-10 17:00 + Take my pills | 2026-06-10 19:00',
  ],
  ['erinner mich um 5 an die Tropfen und um 7 nochmal', 'Tropfen | 2026-06-10 17:00 + Tropfen | 2026-06-10 19:00'],
  ['wake me at 6:30 on weekdays and 9 on weekends', 'Alarm | 06:30 1,2,3,4,5 + Alarm | 09:00 6,7'],
  [
    'remind me on Monday at 7 and on Friday at 9 to water the plants',
    'Water the plants | 2026-06-15 07:00 + Water the plants | 2026-06-12 09:00',
  ],
  // Neither what was asked or told, nor what somebody has to be told then.
  ['did you remind me at 5 to eat and at 9 to sleep', ''],
  ['my boss said remind me at 5 to call Ann and at 6 to send the form', ''],
  ["remind me at 5 to tell Tom it's at 6 and tomorrow he's free", ''],
  ['the alarm rang at 8 and the neighbours at 9', ''],
])('one word orders several things: “%s”', (text, orders) => expect(told(text)).toBe(orders))

// The second time takes the place of the first, and the name is left without the words of the
// correction: "at 4, sorry 5" is 17:00 alone. "At 6 she's busy" is a reason and no new time. "No
// weekends" and "stop at 18:00" limit the series, and dropping that limit in silence would be
// wrong, so nothing is sure there.
test.each([
  ['remind me Thursday at 8 to call the school, no wait Friday', 'Call the school | 2026-06-12 08:00'],
  ['remind me at 4, sorry 5, to fetch the kids', 'Fetch the kids | 2026-06-10 17:00'],
  ['remind me at 7 to eat, make it 8', 'Eat | 2026-06-10 20:00'],
  ['remind me tomorrow at 9 to call Ann, actually make that 10', 'Call Ann | 2026-06-11 10:00'],
  ['ricordami alle 5 di chiamare mamma, anzi alle 6', 'Chiamare mamma | 2026-06-10 18:00'],
  ['remind me at 5 to call Ann, wait, at 6 she’s busy', ''],
  ['remind me at 5 to call Ann, no rush', ''],
  ['remind me every day at 8 to take my pill, no weekends', ''],
  ['remind me every hour to drink water, stop at 18:00', ''],
  ['remind me to take the bread out at 4, wait, 5', 'Take the bread out | 2026-06-10 17:00'],
])('a time that is taken back at once never comes: “%s”', (text, order) => expect(told(text)).toBe(order))

// The day that is refused may stand first or last, and the other one counts: "the 13th, not the
// 12th" is the 13th. It is taken over as the user has typed it, capitals included. A question
// mark, or more words about Ann, leaves open whether something is ordered.
test.each([
  ['Not Friday, SATURDAY', 'SATURDAY'],
  ['non venerdì, sabato', 'sabato'],
  ['the 13th, not the 12th', 'the 13th'],
  ['7 pm i meant', '7 pm'],
  ['halb 6 mein ich', 'halb 6'],
  ['every month I mean', ''],
  ['not tonight', ''],
  ['not Friday, Saturday?', ''],
  ['not Friday, Saturday is better for Ann', ''],
  ['oh no, Monday again', ''],
  ['oh non, encore lundi', ''],
])('right behind a reminder, “%s” moves it to “%s”', (text, when) => {
  putReminder({ localId: 'Tea', text: 'Tea', nextTs: Date.parse('2026-06-12T07:00:00Z') } as never)
  const chat = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' }] })
  // For an empty when the expression is the empty string itself, so those rows expect no order
  // rather than a change without a time.
  expect(told(text, chat)).toBe(when && `change | Tea | ${when}`)
})

// The model wrote "delete" for each row, which would end both days. A day that is named as the one
// to go makes it a skip for one date or, for "on fridays", a change to the days that are left,
// Tuesday at 19:00. In "he's back friday" the day is a reason, and there the whole series is to
// go.
test.each([
  ['drop the friday one', { wants: 'skip', when: 'the friday' }],
  ['no more grandpa on fridays', { wants: 'change', when: 'every Tuesday 19:00' }],
  ['cancel the 7 o’clock one', { wants: 'remove' }],
  ["he's back friday so I don't need that anymore", { wants: 'remove' }],
  ['er kommt Freitag zurück, dann brauch ich das nicht mehr', { wants: 'remove' }],
  ['vuelve el viernes, ya no hace falta', { wants: 'remove' }],
  ['il rentre vendredi, plus besoin', { wants: 'remove' }],
  ['diesen Freitag nicht mehr', { wants: 'skip', when: 'diesen Freitag' }],
])('of what comes on Tuesdays and Fridays, “%s” leaves the other days', (clause, wanted) => {
  for (const thing of things) dropReminder(thing)
  const nextTs = Date.parse('2026-06-12T17:00:00Z')
  // Days 2 and 5 are Tuesday and Friday. 17:00Z on 12 June is Friday at 19:00, so the next one to
  // come is the one that the rows speak of.
  putReminder({ localId: 'Tea', text: 'Call grandpa', rule: { time: '19:00', days: [2, 5] }, nextTs } as never)
  const { order } = wishes.find(({ name }) => name === 'planned')!
  expect(order!({ what: 'Call grandpa', way: 'delete' }, clause)!.reminderOrder).toMatchObject({
    task: 'Tea',
    ...wanted,
  })
})

// The part of the day may name what goes or what stays: with "doctor says mornings only" it is the
// evening one that goes. Noon is the hour of neither, so the answer is a list and nothing is
// deleted. "No tablets tonight" leaves out one evening.
test.each([
  ['cancel the tablets in the evening, doctor says mornings only', { wants: 'remove', task: 'Late', isOneHour: true }],
  ['togli le pastiglie della sera, solo al mattino', { wants: 'remove', task: 'Late', isOneHour: true }],
  ['keine Tabletten mehr am Morgen', { wants: 'remove', task: 'Early', isOneHour: true }],
  ['drop the tablets in the mornings, nurse says nights will do', { wants: 'remove', task: 'Early', isOneHour: true }],
  ['quita las pastillas de las noches', { wants: 'remove', task: 'Late', isOneHour: true }],
  ['cancel the tablets at noon', { wants: 'list' }],
  ['no tablets tonight', { wants: 'skip', task: 'Late' }],
])('of what comes each day at 8 and 20, “%s” leaves the rest', (clause, wanted) => {
  for (const thing of things) dropReminder(thing)
  // 06:00Z on the 11th is tomorrow at 08:00, and 18:00Z on the 10th is today at 20:00. The early
  // one is therefore the later of the two by date, and taking the nearest would pick the wrong one
  // in half of the rows.
  const [early, late] = ['2026-06-11T06:00:00Z', '2026-06-10T18:00:00Z'].map((at) => Date.parse(at))
  const days = [1, 2, 3, 4, 5, 6, 7]
  putReminder({ localId: 'Early', text: 'Tablets', rule: { kind: 'weekly', time: '08:00', days }, nextTs: early! })
  putReminder({ localId: 'Late', text: 'Tablets', rule: { kind: 'weekly', time: '20:00', days }, nextTs: late! })
  const { order, settles } = wishes.find(({ name }) => name === 'planned')!
  // The model's way is 'cancel' here, and settles is run on the fields before order gets them.
  const found = settles!({ what: 'Tablets', way: 'cancel' })
  // isOneHour says that one of several with the same name is removed, so that the answer can tell
  // that the other hour stays.
  expect(order!(found, clause)!.reminderOrder).toMatchObject(wanted)
  dropReminder('Early')
  dropReminder('Late')
})

test.each(["I'm asleep at midnight, drop that one", 'a medianoche ya duermo, quita esa'])(
  'of what comes at 0, 8 and 16, “%s” leaves the rest',
  (clause) => {
    for (const thing of things) dropReminder(thing)
    // 0 is a true hour here. A check that takes it for "no hour" would lose Night and leave three
    // of one name to choose from.
    const at = { Night: 0, Early: 8, Late: 16 }
    for (const [localId, hour] of Object.entries(at)) {
      const rule = { kind: 'weekly', time: `${String(hour).padStart(2, '0')}:00`, days: [1, 2, 3, 4, 5, 6, 7] }
      // Counted from midnight in Berlin on 11 June: 8 times 3 600 000 ms is 08:00. The offset is
      // written out, so the zone of the machine plays no part.
      const nextTs = Date.parse('2026-06-11T00:00:00+02:00') + hour * 3_600_000
      putReminder({ localId, text: 'Syrup', rule, nextTs } as never)
    }
    const { order } = wishes.find(({ name }) => name === 'planned')!
    expect(order!({ what: 'Syrup', way: 'delete' }, clause)!.reminderOrder).toMatchObject({
      wants: 'remove',
      task: 'Night',
    })
    for (const id of Object.keys(at)) dropReminder(id)
  },
)

// What follows with "and" and an hour takes over the day, Friday the 12th. Where it is the same
// kind of thing, the title is rebuilt: "Meeting with Anna" gives "Meeting with Tom", and "mum"
// gives "Call Mum". Friseur is a thing of its own and keeps its name. "Today" from the model holds
// for a whole sentence of its own, as in 18:15, but not for "einen für Leo um 2", which is at
// 14:00 on Friday.
test.each([
  ['Meeting with Anna', 'and one with Tom at 12', '12:00', 'one with Tom', 'Meeting with Tom', '2026-06-12 12:00'],
  ['Termin für Mia', 'und einen für Leo um 2', 'today 2:00', 'einen für Leo', 'Termin für Leo', '2026-06-12 14:00'],
  ['Call dad', 'and mum at 7', '19:00', 'mum', 'Call Mum', '2026-06-12 19:00'],
  ['Zahnarzt', 'und um 11 Friseur', '11:00', 'Friseur', 'Friseur', '2026-06-12 11:00'],
  ['Kino mit Tom', 'und um 7 an das geld denken', '19:00', 'Geld', 'Geld', '2026-06-12 19:00'],
  ['Ausflug ins Museum', 'und um 7 Leo', '19:00', 'Leo', 'Leo', '2026-06-12 19:00'],
  // Whoever orders it anew, or names the day, goes on with nothing.
  ['Zahnarzt', 'und erinner mich um 4 an den Friseur', '16:00', 'Friseur', 'Friseur', '2026-06-10 16:00'],
  ['Dentist', 'and tomorrow at 11 the barber', 'tomorrow 11:00', 'barber', 'Barber', '2026-06-11 11:00'],
  // A thing of its own is today, where its model has read that.
  ['Vet', 'and at 18.15 i need to ring mum', 'today 18:15', 'ring mum', 'Ring mum', '2026-06-10 18:15'],
])('behind “%s” on Friday, “%s” is on that day', (before, clause, time, what, text, at) => {
  const nextTs = Date.parse('2026-06-12T07:00:00Z')
  const rule = { kind: 'once', at: { y: 2026, mo: 6, d: 12, h: 9, mi: 0 } }
  putReminder({ localId: 'Tea', text: before, rule, nextTs } as never)
  // The clause stands in the chat as well, as the last message. The reminder before it has to be
  // found from there, one step further up.
  const chat = newChat('Any', {
    messages: [
      { role: 'assistant', content: 'Done', ts: 1, reminderId: 'Tea' },
      { role: 'user', content: clause, ts: 2 },
    ],
  })
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  expect(order!({ time, what }, clause, chat)!.schedule).toMatchObject({ text, args: { at } })
})

// A new time behind "they gave me" belongs to the physio, and so the deletion becomes a change. An
// interview, a shift or the dentist at 11 is something else, and the physio is removed. In "the
// physio tomorrow at 9 is off" the time just says which one it is.
test.each([
  ['physio’s off, they gave me monday at 11', { wants: 'change', when: 'monday at 11' }],
  ['the physio tomorrow at 9 is off', { wants: 'remove' }],
  ['physio’s off, I’m free now', { wants: 'remove' }],
  ['physio’s cancelled, got a job interview on Monday at 11 instead', { wants: 'remove' }],
  ['physio fällt aus, ich bin am Montag um 11 beim Zahnarzt', { wants: 'remove' }],
  ['cancel the physio, I work on monday at 11', { wants: 'remove' }],
  ['they gave me another one, monday at 11', { wants: 'remove' }, 'reminder'],
])('a weak model deletes the physio for “%s”: %j', (clause, wanted, beside = '') => {
  const nextTs = Date.parse('2026-06-11T07:00:00Z')
  putReminder({ localId: 'p', text: 'Physio', rule: { kind: 'once', at: '2026-06-11 09:00' }, nextTs } as never)
  const { order } = wishes.find(({ name }) => name === 'planned')!
  // The wishes that were ordered in the same breath. With the empty default no name fits, and the
  // list is empty. In the last row a reminder is among them: it takes the Monday, so here the old
  // one has to be removed and not moved as well.
  const others = wishes.filter(({ name }) => name === beside)
  const { reminderOrder } = order!({ what: 'physio', way: 'delete' }, clause, undefined, others)
  expect(reminderOrder).toMatchObject({ task: 'p', ...wanted })
})

// "Again" without a thing puts off what has just come, and the text of Tea stays. Another order
// behind it is kept as a second one, printed by its intent. "What it costs" would be a new thing
// to ask, so nothing is sure in that row.
test.each([
  ['still waiting for Jim’s numbers, ask me again at 5', 'change | Tea | at 5'],
  ['remind me again tomorrow at 9', 'change | Tea | tomorrow at 9'],
  ['ask me again at 5, and add milk to the list', 'change | Tea | at 5 + note_action'],
  ['ask me again at 5 what it costs', ''],
])('“%s”, said of what has just come, puts it off', (text, order) => {
  putReminder({ localId: 'Tea', text: 'Tea', nextTs: Date.now(), delivered: true } as never)
  const message: Message = { role: 'assistant', content: 'Tea', ts: 1, reminderId: 'Tea', id20: 'due-Tea' }
  expect(told(text, newChat('Any', { messages: [message] }))).toBe(order)
})

test.each([
  ['Oh wait, I have to call mum at 5 today', false],
  ['ach warte, ich muss mama heute um 5 anrufen', false],
  ['espera, tengo que llamar a mamá hoy a las 5', false],
  ['oh wait, call mum at 5', true],
  ['no wait, I have to call mum at 5', true],
  ['me lembra 30 min antes de llamar a mamá', false],
  ['põe um lembrete um dia antes: llamar a mamá', false],
])('“%s” takes the place of the call that was just set: %s', (text, isSo) => {
  // One reminder holds the words of three languages, so it is close to the thing in each row and
  // the opening words are left to decide.
  putReminder({ localId: 'call', text: 'Call mum, mama anrufen, llamar a mamá', done: false } as never)
  const chat = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'call' }] })
  const thing = text.includes('mum') ? 'call mum' : text.includes('anrufen') ? 'mama anrufen' : 'llamar a mamá'
  expect(replacedBy(thing, text, chat)?.localId).toBe(isSo ? 'call' : undefined)
})

// "Lieber" and "too early" give up the first time, and the appointment is replaced. "Auch" and "as
// well" ask for one more, so undefined is wanted and both are kept, even behind an opening "nee"
// that sounds like a correction.
test.each([
  ['erinner mich lieber am Abend vorher', 'hansen'],
  ['erinner mich lieber am Abend vorher auch noch', undefined],
  ['nee, erinner mich auch am Abend vorher', undefined],
  ['actually remind me the day before as well, in the evening', undefined],
  ["no, that's too early, make it 10", 'hansen'],
])('“%s” leaves the appointment of that day: %s', (text, moved) => {
  putReminder({ localId: 'hansen', text: 'Termin bei Doktor Hansen, Karte mitbringen', done: false } as never)
  const chat = newChat('Any', { messages: [{ role: 'assistant', content: 'Done', ts: 1, reminderId: 'hansen' }] })
  expect(replacedBy('Morgen Termin bei Doktor Hansen, Karte mitbringen', text, chat)?.localId).toBe(moved)
})

test('what a message orders second takes the place of nothing that it has ordered first', () => {
  putReminder({ localId: 'concert', text: 'Concert, black with a red tie', done: false } as never)
  const text = 'tell me the day before to look for the red tie I’ve no idea where it is'
  const done = { role: 'assistant' as const, content: 'Done', ts: 2, reminderId: 'concert' }
  const said = { role: 'user' as const, content: text, ts: 1, id20: 'said' }
  const replaced = (...messages: Message[]) => replacedBy('look for the red tie', text, newChat('Any', { messages }))
  // The turnId177 of the answer is the id of this very message, so the concert was set by its
  // first half. The red tie stands in both texts, but the second order must not push out the
  // first.
  expect(replaced(said, { ...done, turnId177: 'said' })).toBeUndefined()
  // Now the answer belongs to an earlier turn and stands before the message. With the same words
  // the concert is what the user comes back to, and it is replaced.
  expect(replaced({ ...done, turnId177: 'before' }, said)?.localId).toBe('concert')
})

// A day without a year is the next one to come: 11 November is in 2026. The span over New Year
// runs into 2027, and of it just the two ends are checked. The model's time is what counts for
// skips: without an exception there, none is expected, though the clause speaks of the eleventh.
test.each([
  ['every Thursday 18:30 except 11 November', ['2026-11-11']],
  ['every Thursday 18:30 (not on 11 June)', ['2026-06-11']],
  ['every Thursday 18:30 except 20 December to 2 January', expect.arrayContaining(['2026-12-20', '2027-01-02'])],
  ['every Thursday 18:30', undefined],
])('a model that orders “%s” leaves out %j', (time, skips) => {
  const { order } = wishes.find(({ name }) => name === 'reminder')!
  const clause = 'choir is every Thursday at seven so remind me half an hour before but not on the eleventh'
  const { args } = order!({ time, what: 'choir' }, clause)!.schedule!
  // The hour is the model's 18:30, half an hour before the seven of the clause, and 4 is Thursday.
  // The numbers of the days left out must not become further hours or days.
  expect(args).toMatchObject({ time: '18:30', days: [4] })
  expect(args!.skips).toEqual(skips)
})
