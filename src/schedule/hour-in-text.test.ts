/*
 * Checks what becomes of a reminder that names an hour in its text when a message moves it.
 * withHourMoved decides whether the hour in the text changes too, and aheadAsBefore whether the
 * hour in the message was that of the appointment, so that the reminder has to come earlier. Both
 * weigh the hour in the text, the reminder's old hour and the words of the message against each
 * other. The tables pair messages that move the appointment with similar ones that mean the
 * reminder alone, so a looser rule for one table tends to break another.
 */
import { expect, test } from 'vitest'
import { aheadAsBefore, withHourMoved } from '#schedule/hour-in-text'

/**
 * "9:15" becomes { h: 9, mi: 15 }, with no day in it. A weekday in the text is compared with the
 * reminder's day only where a day is given, so the tests about that add y, mo and d.
 */
const hour = (text: string) => {
  const [h = 0, mi = 0] = text.split(':').map(Number)
  return { h, mi }
}

// Both hours in a row are those of the reminder, not of the appointment. "Vet at 16:45" came at
// 16:15, half an hour ahead; moved to 16:50, with "20 past 5" in the message, it says 17:20. The
// shift alone isn't enough: the last dentist moves by 75 minutes, which would make 9:15 into
// 10:30, but the message gives him 10:15. The new hour is taken as the message writes it, save
// that "5" gets its "pm" back from "4pm", and "16" becomes "16:00" after a comma. With several
// hours, the words before each tell which one is meant.
test.each([
  ['Dentist at 9:15, leave now', '9:15', '10:15', 'the dentist moved to 10:15', 'Dentist at 10:15, leave now'],
  ['Zahnarzt um 9:15', '9:15', '14:00', 'Der Zahnarzt ist jetzt um 14 Uhr', 'Zahnarzt um 14'],
  ['Riunione con Paola, 15:00', '15:00', '16:00', 'Paola ha spostato la riunione alle 16', 'Riunione con Paola, 16:00'],
  ['Vet at 16:45', '16:15', '16:50', 'vet rang its 20 past 5 now', 'Vet at 17:20'],
  ['Smear test at 9:10', '8:30', '10:00', "they rang, it's twenty to 11", 'Smear test at 10:40'],
  ['Dentist at 10', '9:00', '10:00', 'dentist is at 11 now', 'Dentist at 11'],
  ['Emma swimming at 4pm', '15:00', '16:00', "emma's swimming is at 5pm", 'Emma swimming at 5pm'],
  ['Emma swimming at 4pm', '15:00', '16:00', "emma's swimming is at 5", 'Emma swimming at 5pm'],
  ['Emma swimming at 4pm', '15:00', '16:30', "emma's swimming is at half 5", 'Emma swimming at 17:30'],
  ['Dentist 12 June at 10', '9:00', '10:00', 'the dentist is at 11 now', 'Dentist 12 June at 11'],
  ['Dentist on 12.3. at 10:00', '9:00', '10:00', 'the dentist is at 11:00 now', 'Dentist on 12.3. at 11:00'],
  ['Zahnarzt am 12. um 10', '9:00', '10:00', 'der Zahnarzt ist um 11', 'Zahnarzt am 12. um 11'],
  ['Plumber comes between 10 and 12', '10:00', '14:00', 'the plumber comes at 14:00', 'Plumber comes'],
  ['Le plombier passe entre 10h et midi', '10:00', '14:00', 'le plombier vient à 14h', 'Le plombier passe'],
  ['Siân arrive à 17h40', '17:00', '18:30', 'elle prend celui de 19h10, je pars à 18h30', 'Siân arrive à 19h10'],
  [
    'Leave for the match at 15:00',
    '14:00',
    '15:30',
    "match is at half 4, I'll leave at half 3",
    'Leave for the match at 16:30',
  ],
  ['Dentista a las 10', '9:00', '10:30', 'el dentista es a las 11:30', 'Dentista a las 11:30'],
  [
    'Prendere Monique, arriva col treno delle 14:22',
    '14:00',
    '15:45',
    'monique ha cambiato treno, arriva alle 16.05. sposta alle 15 e 45',
    'Prendere Monique, arriva col treno delle 16.05',
  ],
  ['Leave, they land at 1', '12:00', '13:00', "flight's an hour late", 'Leave, they land at 2'],
  ['Leave, they land at 1', '12:00', '13:30', 'flight delayed by an hour and a half', 'Leave, they land at 2:30'],
  ['Leave, my train goes at 11:40am', '11:00', '11:45', 'my trains 45 mins late', 'Leave, my train goes at 12:25pm'],
  ['Zug kommt um 12:40', '12:00', '13:00', 'zug hat 1 std verspätung', 'Zug kommt um 13:40'],
  ['Horst um 15:30 abholen', '14:30', '15:30', 'Termin ist jetzt eine Stunde später', 'Horst um 16:30 abholen'],
  ['Vet at 9:20', '9:00', '9:30', "the vet's half an hour later now", 'Vet at 9:50'],
  ['9 Uhr Frau Kessler', '8:50', '9:20', 'kessler kommt ne halbe std später', '9:30 Uhr Frau Kessler'],
  ['Mrs Kessler at 9', '8:50', '9:20', 'mrs kessler just rang, shes coming half an hour later', 'Mrs Kessler at 9:30'],
  ['Mrs Kessler at 9', '8:50', '9:20', 'kessler is running half an hour late', 'Mrs Kessler at 9:30'],
  ['Mme Petit à 9h', '8:50', '9:20', 'mme petit vient une demi-heure plus tard', 'Mme Petit à 9h30'],
  ['Sra. Ruiz a las 9', '8:50', '9:20', 'la sra ruiz viene media hora más tarde', 'Sra. Ruiz a las 9:30'],
  [
    'Salon um 16 Uhr schließen, Hebamme kommt um 17 Uhr',
    '15:30',
    '16:30',
    'hebamme kann erst um 18 uhr, also salon normal bis 17 uhr',
    'Salon um 17 Uhr schließen, Hebamme kommt um 18 Uhr',
  ],
  ['Mum arrives at 17:30', '17:30', '17:50', 'shes 20 minutes late', 'Mum arrives at 17:50'],
  [
    'Oma holen, Zug kommt um 17:30',
    '17:00',
    '17:20',
    'der zug hat 20 minuten verspätung',
    'Oma holen, Zug kommt um 17:50',
  ],
  ['Oma holen, Zug kommt um 5', '16:00', '17:00', 'hat ne stunde verspätung', 'Oma holen, Zug kommt um 6'],
  ['Siân arrive à 17h40', '17:00', '18:00', 'le train a une heure de retard', 'Siân arrive à 18h40'],
  [
    "Leave at 11 for Leipzig: Noah's flight at 14:25",
    '10:00',
    '12:00',
    'flight is at 16:25 he says, so we leave at 1',
    "Leave at 1 for Leipzig: Noah's flight at 16:25",
  ],
  [
    'Um 11 los, der Flug geht um 14:25',
    '10:00',
    '10:30',
    'der Flug geht erst um 15:10, erinner mich um halb 11',
    'Um 11 los, der Flug geht um 15:10',
  ],
  [
    'Ceremony at 14:00, speeches at 17:30',
    '13:00',
    '13:30',
    'ceremony is half an hour later, at 14:30',
    'Ceremony at 14:30, speeches at 17:30',
  ],
  [
    'Um 10 aus dem Haus, Augenarzt um 10:40',
    '9:30',
    '10:30',
    'die haben den augenarzt auf 11:40 gelegt, also um 11 los',
    'Um 11 aus dem Haus, Augenarzt um 11:40',
  ],
  [
    'Leave at 9: shoot with Lena at 10 at the lake',
    '8:45',
    '9:45',
    'lena says 11 instead so i leave at 10',
    'Leave at 10: shoot with Lena at 11 at the lake',
  ],
  [
    'Sair às 14h: sessão às 15h no jardim',
    '13:45',
    '14:45',
    'a sessão passou para as 16h, então saio às 15h',
    'Sair às 15h: sessão às 16h no jardim',
  ],
  [
    'Salir a las 9, el médico es a las 10:15',
    '8:30',
    '9:30',
    'el médico es a las 11:15, hay que salir a las 10',
    'Salir a las 10, el médico es a las 11:15',
  ],
  [
    'Shop opens at 8:30, plumber comes at 9',
    '8:00',
    '9:00',
    'the plumber comes at 10',
    'Shop opens at 8:30, plumber comes at 10',
  ],
  ['Dentist at 9:15', '8:30', '9:45', "dentist called, it's 10:15 now. Make it 9:45", 'Dentist at 10:15'],
])('“%s”, moved from %s to %s by “%s”, says “%s”', (text, old, now, message, wanted) =>
  expect(withHourMoved(text, hour(old), hour(now), message)).toBe(wanted),
)

test.each([
  ['The shop opens at 9', '9:00', '10:00', 'remind me at 10 instead'],
  ['The shop opens at 9', '9:00', '10:00', 'make it 10'],
  ['Vet at 9:20', '9:00', '9:30', 'half an hour later please'],
  ['Vet at 9:20', '9:00', '9:30', 'the vet half an hour later please'],
  ['Vet at 9:20', '9:00', '9:10', 'remind me of the vet 10 minutes later'],
  ['Get the parcel, the shop shuts at 6', '16:00', '17:00', 'the bus is an hour late'],
  ['Leave, they land at 1', '12:00', '13:00', "i'm an hour late"],
  ['Leave, train at half 5', '16:00', '16:10', 'the train is 10 minutes late'],
  ['Leave, they land at 1', '12:00', '12:10', 'its delayed, tell me at ten past'],
  ['Film at 20:00, buy popcorn', '18:00', '19:00', 'remind me of the film at 19:00'],
  ['Dentist at 9:15', '9:15', '10:15', 'move the dentist reminder to 10:15'],
  ['Call Ann', '9:00', '10:00', 'call Ann at 10'],
  ['Dentist at 9:15, leave at 9', '8:30', '8:45', 'move the dentist reminder to 8:45'],
  ['Ceremony at 14:00, speeches at 17:30', '13:00', '13:30', 'make it half an hour later'],
  ['Shop opens at 9, shop shuts at 18:00', '9:00', '10:00', 'the shop at 10'],
  ['The bank is open from 9 to 12', '9:00', '10:00', 'remind me at 10 instead'],
  ['Buy 9 eggs', '9:00', '10:00', 'buy the eggs at 10'],
  ['Fetch Ida, school ends at 12:30', '12:00', '12:10', 'fetch Ida at 12:10, I have to be back by 2'],
  ['Tomorrow at 10 the vet comes', '21:00', '15:00', 'better at 3, the vet one'],
])('“%s”, moved from %s to %s by “%s”, stays', (text, old, now, message) =>
  expect(withHourMoved(text, hour(old), hour(now), message)).toBe(text),
)

// 10 June 2026 is a Wednesday, so the Thursday in the first two texts belongs to another day than
// the reminder. Without that check "do the cupboard at 6" would move the plumber: 8:00 is the same
// on the dial as 20:00, and two hours less gives 6. The third text has no weekday; there 8:00
// would become 6:00, and 18:00 in the message isn't taken for six in the morning.
test.each([
  ['Svuotare il lavandino, giovedì alle 8 viene l’idraulico', 'il lavandino facciamolo alle 18'],
  ['Empty the cupboard, the plumber comes on Thursday at 8', 'do the cupboard at 6'],
  ['Empty the cupboard, the plumber comes at 8', 'do the cupboard at 18:00'],
])('“%s”, moved from Wednesday at 20:00 by “%s”, leaves the plumber his hour', (text, message) =>
  expect(withHourMoved(text, { y: 2026, mo: 6, d: 10, h: 20, mi: 0 }, hour('18:00'), message)).toBe(text),
)

// On the dial, 8:00 is an hour after 19:00. Were the weekday not looked at, the reminder would
// seem to come an hour ahead of the plumber and be put at 17:00 instead of 18:00.
test('what is to be done the evening before is no appointment that has moved', () => {
  const wednesday = { y: 2026, mo: 6, d: 10 }
  const rule = { kind: 'once', at: { ...wednesday, ...hour('18:00') } } as const
  const text = 'Empty the cupboard, the plumber comes on Thursday at 8'
  // The very same object has to come back, which is stricter than an equal one: nothing was
  // reckoned.
  expect(aheadAsBefore(rule, text, { ...wednesday, ...hour('19:00') }, 'do the cupboard at 18:00')).toBe(rule)
})

test.each([
  ['Rdv chez le kiné à 15h', '14:30', '16:00', 'il a décalé à 16h', '15:30'],
  ['Haircut at 4', '15:00', '17:00', 'they moved the haircut to 5', '16:00'],
  ['Friseur um 16 Uhr', '15:00', '17:00', 'der Friseur ist jetzt um 17 Uhr', '16:00'],
  // It would come after the dentist.
  ['Dentist, 15:00', '14:40', '16:00', 'move it to 16:00', '15:40'],
  ['Dentist, 15:00', '14:40', '14:30', 'move it to 14:30', '14:30'],
  // Reckoned already
  ['Haircut at 4 pm', '15:00', '16:00', 'they moved the haircut to 5', '16:00'],
  ['Drive Jill to physio at 2', '13:30', '14:00', 'jill says physio is 2.30 not 2', '14:00'],
  // Here the reminder itself is meant.
  ['Chercher Siân, elle arrive à 17h40', '17:00', '18:30', 'elle prend celui de 19h10, donc je pars à 18h30', '18:30'],
  ['Haircut at 4 pm', '15:00', '17:00', "the haircut's at 5:45 now, so I leave at 5", '17:00'],
  ['Haircut at 4 pm', '15:00', '17:00', 'the haircut moved from 4 to 5', '16:00'],
  ['Haircut at 4 pm', '15:00', '17:00', "the haircut's at 5 now, I work till 6", '16:00'],
  ['Haircut at 4 pm', '15:00', '15:30', 'make it half past 3', '15:30'],
  ['The shop opens at 9', '8:00', '10:00', 'make it 10', '10:00'],
  ['Haircut at 4 pm', '15:00', '14:00', 'remind me of the haircut at 14:00 now', '14:00'],
  ['The shop opened at 9', '10:00', '11:00', 'the shop is open at 11 now', '11:00'],
  ['Mañana a las 10 vacunan a Lola', '21:00', '15:00', 'lo del lunes mejor a las 3, de noche curro', '15:00'],
  ['Haircut', '15:00', '17:00', 'they moved the haircut to 5', '17:00'],
])('“%s”, at %s, to be moved to %s by “%s”, comes at %s', (text, old, now, message, wanted) => {
  // The rule already holds the hour asked for, as aheadAsBefore corrects a rule after the move and
  // not before it.
  const rule = { kind: 'once', at: { y: 2026, mo: 6, d: 12, ...hour(now) } } as const
  // Only the hour may differ. No row goes back past midnight, so the day stays the 12th; where the
  // wanted hour is the one asked for, the rule is to stay as it was.
  expect(aheadAsBefore(rule, text, hour(old), message)).toEqual({ kind: 'once', at: { ...rule.at, ...hour(wanted) } })
})
