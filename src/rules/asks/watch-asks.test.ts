import { expect, test } from 'vitest'
import { seriesAsk, watchAsk } from '#rules/asks/watch-asks'

const told = (text: string) => {
  const ask = watchAsk(text, Date.parse('2026-06-10T12:30:20Z'), 'Europe/Vienna')
  if (!ask) return ''
  const { url, wish, args } = ask
  return [url, ...Object.values(wish), ...Object.values(args ?? {})].filter(Boolean).join(' ')
}
const shop = 'https://shop.example/kettle'

test.each([
  [`Tell me when the price of ${shop} falls below 300`, `${shop} price 300`],
  [`Watch ${shop} and tell me when it costs less than €49.90`, `${shop} price 49.9`],
  [`Watch ${shop}`, `${shop} text`],
  [`Please watch ${shop} every 30 minutes`, `${shop} text 30`],
  [`Let me know when ${shop} is back in stock`, `${shop} stock`],
  [`Notify me if ${shop} changes`, `${shop} text`],
  ['Watch this page', 'text'],
  ['Watch the bitcoin price', 'price'],
  ['Tell me when this is back in stock', 'stock'],
  ['Tell me when this page changes', 'text'],
  ['Tell me when the price of the kettle falls below 300', 'price 300'],
  [`Sag mir Bescheid, wenn der Preis von ${shop} unter 300 Euro fällt`, `${shop} price 300`],
  [`Sag mir, wenn ${shop} wieder lieferbar ist`, `${shop} stock`],
  ['Beobachte diese Seite', 'text'],
  [`Beobachte ${shop} und sag mir, wenn sich etwas ändert`, `${shop} text`],
  [`Avísame cuando el precio de ${shop} baje a 1.200`, `${shop} price 1200`],
  [`${shop} 价格低于300时告诉我`, `${shop} price 300`],
])('“%s” is a watch', (text, wanted) => expect(told(text)).toBe(wanted))

test.each([
  'Watch the game with me tonight',
  'Tell me when the meeting starts',
  'Tell me when the war ended',
  'Tell me when https://news.example/lakes was written',
  'Tell me if it rains tomorrow',
  'What does this page say?',
  `Summarise ${shop}`,
  'Watch https://www.youtube.com/watch?v=abc and tell me what it is about',
  'Watch out for typos on this page of my essay, please, and correct what you find',
  'Sag mir, wenn du fertig bist',
  'Keep an eye on the tone of my letter',
  'Let me know if you need more',
  'Watch battery replacement cost',
  'Tell me if this changes your opinion of the book',
])('“%s” is none', (text) => expect(told(text)).toBe(''))

test.each([
  ['Stop watching the kettle', 'remove kettle'],
  ['Stop telling me the weather', 'remove weather'],
  ['Stop watching this page.', 'remove '],
  ['stop it', 'remove '],
  ['Hör auf, die Seite zu beobachten', 'remove '],
  ['Beobachte den Kocher nicht mehr', 'remove Kocher'],
  ['Cancel the weather routine', 'remove weather'],
  ['Lösche die Wetter-Routine', 'remove Wetter'],
  ['Pause the weather routine', 'pause weather'],
  ['Pausiere die Wetter-Routine', 'pause Wetter'],
  ['resume it', 'resume '],
  ['Pause the pills reminder', 'pause pills'],
  ['Delete the dentist reminder', ''],
  ['Stop smoking is my goal', ''],
  ['Stop watching me', ''],
  ['Stop the world, I want to get off', ''],
  ['Pause the music', ''],
  ['Continue the story', ''],
])('“%s” wants “%s”', (text, wanted) => expect(Object.values(seriesAsk(text) ?? {}).join(' ')).toBe(wanted))
