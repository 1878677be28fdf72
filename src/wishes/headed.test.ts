import { expect, test } from 'vitest'
import { nowDoes } from '#models/abilities'
import { deedOf } from '#wishes/blocks'
import { headed } from '#wishes/headed'

nowDoes('reminders')

/** What is kept, and by what name. */
function kept(message: string): string | undefined {
  const order = headed(message)
  const { note105, idea105, memory, reminderOrder, ...more } = order ? deedOf(order).understanding : {}
  const reminder = reminderOrder ?? JSON.stringify(more)
  return order
    ? [order.wish.name, note105?.note, note105?.text ?? idea105?.text ?? memory?.what ?? reminder]
        .filter(Boolean)
        .join(' | ')
    : undefined
}

test.each([
  ['Save a note: Rent goes to Mrs Weber, account DE89 3704', 'note | Rent goes to Mrs Weber, account DE89 3704'],
  ['take a note: Tom owes me 20, and I owe Lena 35', 'note | Tom owes me 20, and I owe Lena 35'],
  ['Please save this as a note: Is it under warranty? Call Marks.', 'note | Is it under warranty? Call Marks.'],
  ['Save a note: that one was great, thanks', 'note | That one was great, thanks'],
  ['Save a note titled Garage: the jack is there', 'note | Garage | The jack is there'],
  ['Note about Tom: he likes jazz', 'note | Tom | He likes jazz'],
  ['Save a note about the car: it needs oil', 'note | Car | It needs oil'],
  ['Notiz zum Auto: braucht Öl', 'note | Auto | Braucht Öl'],
  ['Merkzettel: Schlüssel liegt bei Ann', 'note | Schlüssel liegt bei Ann'],
  ['Einkaufszettel: Butter, Hagelzucker', undefined],
  ['Nota sobre Marta: tiene la llave', 'note | Marta | Tiene la llave'],
  ['Remember this as a note: the plumber comes on Tuesday', 'note | The plumber comes on Tuesday'],
  ['Remember as an idea: a clock for cats, and a bell', 'idea | A clock for cats, and a bell'],
  ['Merk dir als Notiz: Der Klempner kommt am Dienstag', 'note | Der Klempner kommt am Dienstag'],
  ['Recuerda esto como nota: el fontanero viene el martes', 'note | El fontanero viene el martes'],
  ['Retiens comme note : le plombier vient mardi', 'note | Le plombier vient mardi'],
  ['Ricorda come nota: l’idraulico viene martedì', 'note | L’idraulico viene martedì'],
  ['Lembra-te disto como nota: o canalizador vem na terça', 'note | O canalizador vem na terça'],
  ['把这个作为笔记记住：水管工周二来', 'note | 水管工周二来'],
  ['Remember this: my locker is 214, remind Tom', 'remember | My locker is 214, remind Tom'],
  [
    'Neue Notiz: Nicht bei Kraus bestellen, die liefern zu spät',
    'note | Nicht bei Kraus bestellen, die liefern zu spät',
  ],
  ['Anota: o aluguel vai para a Vera, conta 1234-5', 'note | O aluguel vai para a Vera, conta 1234-5'],
  ['Guarda una nota: la llave la tiene Marta', 'note | La llave la tiene Marta'],
  ['Recuerda esto: soy alérgico a las nueces', 'remember | Soy alérgico a las nueces'],
  ['Prends une note : Paul doit 20 euros à Zoé, moi 15', 'note | Paul doit 20 euros à Zoé, moi 15'],
  ['Ricordati questo: le mandorle vanno bene', 'remember | Le mandorle vanno bene'],
  ['笔记：车停在B2，靠近电梯', 'note | 车停在B2，靠近电梯'],
])('“%s” keeps all behind its colon', (message, what) => {
  expect(kept(message)).toBe(what)
})

test('a reminder has its time before the colon, and none from behind it', () => {
  const said = kept('Remind me tomorrow at 9:30: call the bank before 5, ask about the card, and bring the form')
  expect(said).toContain('Call the bank before 5, ask about the card, and bring the form')
  expect(said).toMatch(/^reminder .*9:30/)
})

test.each([
  'Translate into German: Remember this: I love you, always',
  'My boss wrote: Note: the meeting is off, go home',
  'Summarise this note: Rent goes to Mrs Weber',
  'Did I save a note: something with rent?',
  "Don't save a note: I only think aloud",
  'Note: 5 people are coming, what shall I cook?',
  'Note: lunch at the canteen 8 euros',
  'Remember: buy milk, and call Ann',
  'Remind me: call the bank',
  'Save as a note: this',
  'Note to whoever ate my yoghurt: it was off',
])('“%s” is left to others', (message) => {
  expect(kept(message)).toBeUndefined()
})
