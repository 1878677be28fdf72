import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { lifeLog98Add } from '#memory/log/life-log'
import type { LiveAsk } from '#rules/asks/live-asks'
import { kindOfWeather } from '#tools/live/weather-asked'
import { lookUpsFor, requestsFor } from '#tools/look-up-requests'
import { wishes } from '#tools/wishes'
import { deedOf } from '#wishes/blocks'
import { read } from '#wishes/read'
import { freshState } from '../../tests/support/fresh-state'

/** What is looked up at once, without asking a model what is meant. */
function lookedUp(text: string, chat?: Chat): string {
  const [order] = read(text, chat).sure
  if (!order?.wish.reads) return ''
  const { live, search, url, research } = deedOf(order, chat).understanding
  if (research) return 'research'
  return (
    url ??
    (live
      ? live.map(({ before: _, isGuess: __, ...ask }: LiveAsk) => Object.values(ask).join(': ')).join(' | ')
      : `search ${search?.query}`)
  )
}

test.each([
  ['Will it rain in Graz tomorrow?', 'weather-forecast: Graz'],
  ['weather in los angeles', 'weather: los angeles'],
  ['Weather in Miami until Sunday', 'weather-forecast: Miami'],
  ['Wetter in Graz ab morgen', 'weather-forecast: Graz'],
  ['Weather in The Hague', 'weather: The Hague'],
  ['weather in new york', 'weather: new york'],
  ['wetter in New York morgen', 'weather-forecast: New York'],
  ['weather in new delhi', 'weather: new delhi'],
  ['will it rain in new orleans tomorrow?', 'weather-forecast: new orleans'],
  ['wetter in st. pölten', 'weather: st. pölten'],
  ['weather in the hague', 'weather: the hague'],
  ['weather in great yarmouth', 'weather: great yarmouth'],
  ['WEATHER IN NEW YORK', 'weather: NEW YORK'],
  ['quel temps fait-il à la rochelle demain', 'weather-forecast: la rochelle'],
  ['kannst du das wetter in wien nachsehen', 'weather: wien'],
  ['weather in reading', 'weather: reading'],
  ['what time is it in new york', 'clock: new york'],
  ['tesla stock price', 'share: tesla'],
  ['Tesla Aktie', 'share: Tesla'],
  ['combien font 50 livres en euros', 'exchange: GBP/EUR: 50'],
  ['Weather in Paris, Texas', 'weather: Paris, Texas'],
  ['Weather in Graz and Vienna?', 'weather: Graz | weather: Vienna'],
  ['Wetter Graz', 'weather: Graz'],
  ['Wie wird das Wetter morgen in Frankfurt am Main?', 'weather-forecast: Frankfurt am Main'],
  ['Regnet es heute Abend in Bad Ischl?', 'weather-hourly: Bad Ischl'],
  ['¿Qué tiempo hace en Madrid?', 'weather: Madrid'],
  ['¿Va a llover mañana en La Paz?', 'weather-forecast: La Paz'],
  ['Quel temps fait-il à Lyon aujourd’hui ?', 'weather: Lyon'],
  ['今天北京天气怎么样？', 'weather: 北京'],
  ['Will it rain here tomorrow?', 'weather-forecast: '],
  ['Do I need an umbrella today?', 'weather: '],
  ['Jacket or umbrella?', 'weather: '],
  ['Where is my umbrella?', ''],
  ['how hot should it be for pizza', ''],
  ['Wie warm soll es im Kühlschrank sein?', ''],
  ["how's the weather in graz", 'weather: graz'],
  ['Che tempo fa a Graz?', 'weather: Graz'],
  ['is it gonna snow in st johann tonight', 'weather-hourly: st johann'],
  ['weather graz vs vienna', 'weather: graz | weather: vienna'],
  ['graz wetter', 'weather: graz'],
  ['new york weather tomorrow', 'weather-forecast: new york'],
  ['nice weather today', ''],
  ['Sind draußen', ''],
  ['sind schon wieder draußen', ''],
  ['is already freezing', ''],
  ['ist es schon kalt draußen', 'weather: '],
  ['is freezing today', ''],
  ['Ist es kalt draußen', 'weather: '],
  ['will i need gloves', 'weather: '],
  ['Where are my boots?', ''],
  ['how hot is the sun', ''],
  // A sick child has a temperature too.
  ['whats his temperature been today', ''],
  ["what's the weather been like today", 'weather: '],
  ['What’s the temperature of the sun', ''],
  ['spielstand rapid austria', 'search spielstand rapid austria'],
  // What somebody tells of their own life is for no search engine. A model knows a match from a test.
  ['ergebnis rapid sturm', ''],
  ['got my blood test results today', ''],
  ['resultado deu negativo', ''],
  ['ergebnis leider positiv', ''],
  ['stuck in traffic', ''],
  ['flights are booked', ''],
  ['ultimo giorno di lavoro', ''],
  ['mudaram pra quinta, mesmo horário', ''],
  ['big news im pregnant', ''],
  ['Bundesliga Nachrichten', 'search Bundesliga Nachrichten'],
  ['opening hours louvre', 'search opening hours louvre'],
  ['wann spielt sturm graz', 'search wann spielt sturm graz'],
  ['did liverpool win last night', 'search did liverpool win last night'],
  ['did anna win', ''],
  ['What are you doing right now?', ''],
  ['Cherche la discussion sur les volcans', ''],
  ['is aldi open on sunday', 'search is aldi open on sunday'],
  ['apotheke graz öffnungszeiten', 'search apotheke graz öffnungszeiten'],
  ['is my shop open on sunday', ''],
  ['when does the library in graz close today', 'search when does the library in graz close today'],
  ['Wann macht der Hofer in Graz zu?', 'search Wann macht der Hofer in Graz zu?'],
  ['¿A qué hora abre el museo?', 'search A qué hora abre el museo?'],
  ['When do I close the window?', ''],
  ['Wann hat Anna Geburtstag?', ''],
  ['schönes Wetter heute', ''],
  ['mieses wetter heute', ''],
  ['Wo ist mein Regenschirm?', ''],
  ['¿Dónde están mis gafas de sol?', ''],
  ['What time is it in Tokyo?', 'clock: Tokyo'],
  ['all the time', ''],
  ['what time is the meeting', ''],
  ['Wie spät ist es gerade in New York?', 'clock: New York'],
  ['¿Qué hora es en Buenos Aires?', 'clock: Buenos Aires'],
  ['Wie steht der Bitcoin?', 'crypto: btc'],
  ['BTC in EUR', 'crypto: btc'],
  ['bitcoin in PLN', 'crypto: btc: PLN'],
  ['How much is bitcoin in yen?', 'crypto: btc: JPY'],
  ['What’s trending in crypto?', 'crypto: '],
  ['Welche Kryptowährungen sind im Trend?', 'crypto: '],
  ['Write a post about trending coins', ''],
  ['Hourly forecast for Graz', 'weather-hourly: Graz'],
  ['Weather in Miami for the rest of the week', 'weather-forecast: Miami'],
  ['¿Qué tiempo hará en Madrid los próximos días?', 'weather-forecast: Madrid'],
  ['Weather today and tomorrow in Graz', 'weather-forecast: Graz'],
  ['Stündliches Wetter in Graz', 'weather-hourly: Graz'],
  ['Weather in Graz every morning', ''],
  ['wird es regnen', 'weather: '],
  ['va a llover', 'weather: '],
  ['il va pleuvoir', 'weather: '],
  ['hoy va a llover mucho', ''],
  ['¿Cuánto vale el bitcoin?', 'crypto: btc'],
  ['What is the share price of Apple?', 'share: Apple'],
  ['Wie steht die Tesla-Aktie?', 'share: Tesla'],
  ['AAPL stock price', 'share: AAPL'],
  ['How much is 50 dollars in euros?', 'exchange: USD/EUR: 50'],
  ['How many euros are 1,500.50 dollars?', 'exchange: USD/EUR: 1500.5'],
  ['Wie hoch ist der Wechselkurs von Euro zu Franken?', 'exchange: EUR/CHF'],
  ['100 euros en dólares', 'exchange: EUR/USD: 100'],
  ['Do I need a jacket in Graz tomorrow?', 'weather-forecast: Graz'],
  ['Will it be hot this weekend in Vienna?', 'weather-forecast: Vienna'],
  ['Is it going to rain this afternoon in Vienna?', 'weather-hourly: Vienna'],
  ['Regnet es morgen früh in Graz?', 'weather-hourly: Graz'],
  ['今晚北京会下雨吗？', 'weather-hourly: 北京'],
  ['How cold will it get tonight?', 'weather-hourly: '],
  ['Wird es morgen regnen in Graz?', 'weather-forecast: Graz'],
  ['Wird es am Wochenende warm?', 'weather-forecast: '],
  ['Brauch ich morgen in Graz eine Jacke?', 'weather-forecast: Graz'],
  ['¿Hará frío mañana en Madrid?', 'weather-forecast: Madrid'],
  ['明天在北京要带伞吗？', 'weather-forecast: 北京'],
  ['hace frio en madrid?', 'weather: madrid'],
  ['va a llover el sabado en madrid', 'weather-forecast: madrid'],
  ['人民币兑欧元汇率', 'exchange: CNY/EUR'],
  ["what's the dollar at?", 'exchange: USD/'],
  ['precio del dólar hoy', 'exchange: USD/'],
  ['a cuanto esta el euro', 'exchange: EUR/'],
  ['Weather in São Paulo', 'weather: São Paulo'],
  ['Wetter in Halle an der Saale', 'weather: Halle an der Saale'],
  ['Tiempo en Palma de Mallorca', 'weather: Palma de Mallorca'],
  ['el tiempo en Sevilla este fin de semana', 'weather-forecast: Sevilla'],
  ['Météo à Graz ce weekend', 'weather-forecast: Graz'],
  ['Wetter auf Mallorca', 'weather: Mallorca'],
  ['Wie ist das Wetter bei euch?', 'weather: '],
  ['Wie ist das Wetter in meiner Stadt?', 'weather: '],
  ['weather at home', 'weather: '],
  ['2020 dollars in euros', 'exchange: USD/EUR: 2020'],
  ['5k usd in eur', 'exchange: USD/EUR: 5000'],
  ['How much are 3 ethereum worth?', 'crypto: eth: 3'],
  ['0.125 btc', 'crypto: btc: 0.125'],
  ['.125 btc', 'crypto: btc: 0.125'],
  ['1,250.50 btc', 'crypto: btc: 1250.5'],
  ['1.250 BTC', 'crypto: btc'],
  ['12 500 btc', 'crypto: btc'],
  ['1/2 btc', 'crypto: btc'],
  ['gold price today', 'share: GC=F'],
  ['Goldpreis', 'share: GC=F'],
  ['How is the Dow Jones doing?', 'share: ^DJI'],
  ["What's the Dow Jones at?", 'share: ^DJI'],
  ["What's the gold price?", 'share: GC=F'],
  ['Wie steht der DAX?', 'share: ^GDAXI'],
  ['S&P 500 and Nasdaq today', 'share: ^GSPC | share: ^IXIC'],
  ['今天金价多少？', 'share: GC=F'],
  ['How many stars does ann/lakes have?', 'github: ann/lakes'],
  ['Wie viele Sterne hat ann/lakes auf GitHub?', 'github: ann/lakes'],
  ['Is https://a.example up?', 'http_check: https://a.example'],
  ['Is https://a.example or https://b.example down?', 'http_check: https://a.example | http_check: https://b.example'],
  ['Ist https://a.example gerade erreichbar?', 'http_check: https://a.example'],
  ['¿Está caído https://a.example?', 'http_check: https://a.example'],
  ['Check if https://a.example is online', 'http_check: https://a.example'],
  ['Is https://bank.example/confirm?token=K7QX2M9P still up?', 'http_check: https://bank.example/'],
  ['Ist https://club.example/unsubscribe?u=17 erreichbar?', 'http_check: https://club.example/'],
  ['lakes.example is down', 'http_check: https://lakes.example'],
  ['Is lakes.example working?', 'http_check: https://lakes.example'],
  ['ping lakes.example', 'http_check: https://lakes.example'],
  ['Is lakes.example down?', 'http_check: https://lakes.example'],
  [
    'Sind lakes.example und www.hills.example/maps erreichbar?',
    'http_check: https://lakes.example | http_check: https://www.hills.example/maps',
  ],
  ['What does https://a.example say?', 'https://a.example'],
  ['Compare the price on https://a.example and https://b.example', 'https://a.example'],
  ['Write to Tom about https://a.example and https://b.example', ''],
  ['https://a.example https://b.example', ''],
  ['Download https://www.youtube.com/watch?v=ice as mp3', 'download: https://www.youtube.com/watch?v=ice'],
  ['https://youtu.be/ice mp3 bitte', 'download: https://youtu.be/ice'],
  ['What is this video about? https://youtu.be/ice', 'https://youtu.be/ice'],
  ['Download https://a.example/report.pdf', ''],
  ['paper.example/strike', 'https://paper.example/strike'],
  // It belongs to what was said before.
  ["it's online, the link is paper.example/strike", ''],
  ['summarise paper.example/strike', 'https://paper.example/strike'],
  ['what does paper.example/strike say about flights?', 'https://paper.example/strike'],
  ['Lyrics of Hello by Adele', 'lyrics: Hello: Adele'],
  ['Find the lyrics of “Hey Jude” by The Beatles', 'lyrics: Hey Jude: The Beatles'],
  ['Open https://a.example and tell me what it says', ''],
  ['In my Chrome, what does https://a.example say?', ''],
])('"%s" is %s', (text, expected) => {
  expect(lookedUp(text)).toBe(expected)
})

test.each([
  'Nice weather!',
  'The weather is lovely. I love it.',
  'Write a poem about the weather in Graz',
  'Why is it cold in Graz?',
  'What time is it?',
  'Wie spät ist es?',
  'What is a time zone?',
  'Should I buy Apple stock?',
  'Will it snow at Christmas?',
  'Who won yesterday?',
  'I had a great time in Rome with my family',
  'What is bitcoin?',
  'I lost 5 pounds',
  'Who sings Purple Rain?',
  'Make a weather app',
  '写一首关于天气的诗',
  'Is cold weather bad for a car battery?',
  'Keep an eye on the weather',
  'Save the weather for tomorrow as a note',
  'Note down the price of bitcoin',
  'Wie ist das Wetter jeden Morgen in Graz?',
  'Wie spät ist es in einer Stunde?',
  'Time in a bottle chords',
  'Umbrella by Rihanna lyrics',
  '天气和气候有什么区别？',
  '我每天早上几点起床好？',
  'Was the weather warm in Graz yesterday?',
  'Will it be hot enough to melt the butter?',
  'Wird es warm, wenn ich den Ofen öffne?',
  'Where can I buy a warm jacket?',
  'Bitcoin price in 2020',
  '100 dollars in euros in 2010',
  'Tesla share price in euros',
  'weather in Graz in July',
  'snow depth in Obertauern',
  'How much is 50 dollars plus 20 euros?',
  'Chicken stock',
  'Do I need a jacket for the interview?',
  'Brauche ich einen Mantel für die Oper?',
  'Necesito una chaqueta para la boda',
  'Hace calor',
  'Hace mucho frío en mi casa',
  'Das Wetter war schön',
  'The weather ruined our wedding',
  'What is the Dow Jones?',
  'What is the euro?',
  'I have 50 dollars',
  'Why did the Dow Jones fall?',
  'Which companies are in the DAX?',
  'Explain the S&P 500',
  'Wo kann ich in Graz eine Jacke kaufen?',
  'Are there any issues with TCP/IP?',
  'How do I get CI/CD for my repo on GitHub?',
  'Which films with his/her name have five stars?',
  'Is https://a.example up to date?',
  'Is node.js down?',
  'Check https://a.example for mistakes',
  'Tell me when https://a.example is down',
  'Ping me when lakes.example is up',
  'Write an app that tells me whether lakes.example is up',
  'Is Netflix up?',
  'Is it cold in the fridge?',
  'Will it be warm in the oven?',
  'At which temperature?',
  'Und bei wie viel Grad?',
  'À quelle température ?',
  'weather in general',
  'weather in July',
  'Prix des livres',
  'Do I need a jacket in the office?',
])('"%s" is nothing of it', (text) => {
  expect(lookedUp(text)).not.toMatch(/^(?:weather|clock|share|crypto|exchange|github|http_check)/)
})

test('“How hot?”, right after a recipe, is asked of the oven', () => {
  const recipe = { role: 'assistant' as const, content: 'Let the dough rest, then bake it.', ts: 1 }
  expect(lookedUp('How hot?', newChat('Any', { messages: [recipe] }))).toBe('')
  expect(lookedUp('How hot?')).toMatch(/^weather/)
  expect(lookedUp('How hot is it in Graz?', newChat('Any', { messages: [recipe] }))).toBe('weather: Graz')
})

test.each([
  'Search my notes for pizza',
  'search for pizza in my notes',
  'search my messages for the refund',
  'Suche nach dem Vertrag in meinen Dateien',
  'latest photo',
  'remind me to read https://a.example',
])('"%s" is nothing for the web', (text) => {
  expect(lookedUp(text)).toBe('')
})

test.each([
  ['And in Vienna?', 'Graz', 'weather: Vienna'],
  ['Und morgen?', 'Graz', 'weather-forecast: Graz'],
  ['Graz', '', 'weather: Graz'],
  ['Thanks', 'Graz', ''],
  ['Und am Sonntag?', 'Graz', 'weather-forecast: Graz'],
  ['And here?', 'Graz', 'weather: '],
  ['Und zuhause?', 'Graz', 'weather: '],
  ['And why is that?', 'Graz', ''],
  ['¿Y el domingo?', 'Sevilla', 'weather-forecast: Sevilla'],
  ['¿Y en Granada?', 'Sevilla', 'weather: Granada'],
  ['How about tonight?', 'Graz', 'weather-hourly: Graz'],
  ['And then?', 'Graz', ''],
  ['后天呢？', '北京', 'weather-forecast: 北京'],
  ['那星期天呢？', '北京', 'weather-forecast: 北京'],
])('"%s" goes on from "%s"', (text, city, expected) => {
  const last = { role: 'assistant' as const, content: 'Rain', ts: 1, lookedUp: { type: 'weather' as const, city } }
  expect(lookedUp(text, newChat('Any', { messages: [last] }))).toBe(expected)
})

test.each([
  ['how cold will it get tonight?', 'weather-hourly: London'],
  ['regnet es da?', 'weather: London'],
  ['brauche ich einen schirm?', 'weather: London'],
  ['how windy is it?', 'weather: London'],
  ['wie kalt wird es morgen?', 'weather-forecast: London'],
  ['regnet es am nachmittag?', 'weather-hourly: London'],
  ['hace frío por la noche?', 'weather-hourly: London'],
  ['and in new york?', 'weather: new york'],
  ['wetter in berlin am samstag', 'weather-forecast: berlin'],
  ['Will it rain here tomorrow?', 'weather-forecast: '],
  ['weather at home', 'weather: '],
  ['Brauche ich hier einen Schirm?', 'weather: '],
])('in a talk about London, "%s" is %s', (text, expected) => {
  const messages = [
    { role: 'user' as const, content: 'weather in london', ts: 1 },
    { role: 'assistant' as const, content: 'Rain', ts: 2, lookedUp: { type: 'weather' as const, city: 'London' } },
    { role: 'user' as const, content: 'Thanks', ts: 3 },
    { role: 'assistant' as const, content: 'You are welcome.', ts: 4 },
  ]
  expect(lookedUp(text, newChat('Any', { messages }))).toBe(expected)
})

test.each([
  ['and apple?', 'share: apple'],
  ['und Siemens Energy?', 'share: Siemens Energy'],
  ['and why?', ''],
  ['and thanks', ''],
])('after the share of Tesla, "%s" is %s', (text, expected) => {
  const last = { role: 'assistant' as const, content: '$300', ts: 1, lookedUp: { type: 'share' as const, q: 'Tesla' } }
  expect(lookedUp(text, newChat('Any', { messages: [last] }))).toBe(expected)
})

test.each([
  ['opening hours?', 'search opening hours of the city hall in graz'],
  ['opening hours of the museum in Linz', 'search opening hours of the museum in Linz'],
  ['news', 'search news'],
])('after the phone number of the city hall, "%s" is %s', (text, expected) => {
  const before = { type: 'web_search' as const, q: 'phone number of the city hall in graz' }
  const last = { role: 'assistant' as const, content: '872', ts: 1, lookedUp: before }
  expect(lookedUp(text, newChat('Any', { messages: [last] }))).toBe(expected)
})

test('while it runs, the user reads what is being looked up', () => {
  const label = (text: string) => requestsFor(lookUpsFor(text))[0]?.label
  expect(label('Is https://a.example:8080/x up?')).toBe('Checking a.example:8080…')
  expect(label('Bitcoin price')).toBe('Checking crypto prices…')
  expect(label('Show me pictures of lakes')).toBe('Preparing image search…')
})

test.each([
  ['7 day forecast for Miami', 'weather-forecast'],
  ['Wie wird das Wetter in Graz die nächsten fünf Tage?', 'weather-forecast'],
  ['Will it rain in Miami in the next three hours?', 'weather-hourly'],
  ['Forecast for today', 'weather'],
  ['Is it a nice day in Graz?', 'weather'],
])('“%s” wants %s', (text, kind) => expect(kindOfWeather(text)).toBe(kind))

test.each([
  ['what time is it', true],
  ['what time is it then', false],
  ["what's the date tomorrow?", true],
  ['welcher Tag war gestern?', true],
])('the clock alone answers “%s”: %s', (text, isSure) => {
  expect(wishes.find(({ name }) => name === 'clock')!.isSure!({ place: '' }, text)).toBe(isSure)
})

test.each([
  ["What's the date tomorrow?", 'tomorrow'],
  ['Welches Datum war gestern?', 'yesterday'],
  ['¿Qué fecha es hoy?', 'now'],
])('“%s” asks for the day of %s', (text, which) => {
  const clock = wishes.find(({ name }) => name === 'clock')!
  expect(clock.order!({ place: '' }, text).datetime).toEqual({ which })
})

test.each([
  ['python3 -c "print(6 * 7)"', 'führ das mal aus: print(6 * 7)', true],
  ['ls -la', 'run ls -la', true],
  ['python3 -c "print(6 * 8)"', 'führ das mal aus: print(6 * 7)', false],
  ['rm -rf docs', 'tidy up my docs', false],
  ['ls -la', "Don't run ls -la yet, just tell me what it does", false],
  ['ls -la', 'Was macht ls -la? Nicht ausführen', false],
])('`%s` may run for “%s”: %s', (command, text, may) => {
  expect(wishes.find(({ name }) => name === 'command')!.isPossible!({ command }, text)).toBe(may)
})

test.each([
  ['is creatine safe for teenagers, dig deep, with sources', true],
  ['How tall is the lighthouse?', false],
])('minutes of research are meant by “%s”: %s', (text, isMeant) => {
  expect(wishes.find(({ name }) => name === 'research')!.isMeant!({}, text)).toBe(isMeant)
})

test.each([
  'what was the phone number of the gutter man',
  "What's the plumber's phone number?",
  'wie ist die Telefonnummer vom Klempner?',
  'quel est le numéro de téléphone du plombier ?',
])('“%s” is no question for the web once the user has kept such a number', (text) => {
  freshState()
  expect(lookedUp(text)).toMatch(/^search /)
  state.facts = ['Colin Marsh 01632 960418']
  expect(lookedUp(text)).toBe('')
  expect(lookedUp('opening hours of the town hall in Graz?')).toMatch(/^search /)
})

test('“Cheapest lunch?” is no question for the web alone, once the user writes down their lunches', () => {
  freshState()
  expect(lookedUp('cheapest lunch?')).toMatch(/^search /)
  for (const amount of [12, 30])
    lifeLog98Add({ kind: 'budget', amount, currency: 'GBP', note: 'lunch', date: '2026-06-10' })
  expect(lookedUp('cheapest lunch?')).toBe('')
  expect(lookedUp('cheapest flight to Rome?')).toMatch(/^search /)
})
