/*
 * Runs the same ten letters in eight languages through `withWholeTimes` and then `timesTold`, and
 * compares the days and hours found with one shared list. Each language is a block of text with
 * one letter to a line, and the place of a line in its block decides which entry of `times` it is
 * held against. The clock is set to a fixed Monday while a letter is read, because “tomorrow” and
 * “on Friday” only become dates from a known today.
 */
import { expect, test, vi } from 'vitest'
import { timesTold } from '#turn/others/anew/values/time-read'
import { withWholeTimes } from '#turn/others/anew/values/told-times'

// The same ten letters in each language, on Monday, 2 November 2026. Hours are told as on a dial.
const letters: Readonly<Record<string, string>> = {
  English: `The plumber comes on Thursday 5 November at half past ten.
We meet on Friday at a quarter past two.
Your appointment is on 12 November at 9:45.
The ferry leaves at quarter to six in the evening.
Doors open on Saturday at 7 pm.
The parcel arrives tomorrow between 9 and 12.
Your flight is on the 14th of November at 6:20 in the morning.
The class is on Wednesday at noon.
Please come on Tuesday, November 10th, at eight o'clock.
The office is open Monday to Friday from 8 to 16:30.`,
  German: `Der Installateur kommt am Donnerstag, 5. November, um halb elf.
Wir treffen uns am Freitag um Viertel nach zwei.
Ihr Termin ist am 12. November um 9.45 Uhr.
Die Fähre fährt um Viertel vor sechs am Abend.
Einlass ist am Samstag ab 19 Uhr.
Das Paket kommt morgen zwischen 9 und 12 Uhr.
Ihr Flug geht am 14.11. um 6:20 Uhr.
Der Kurs ist am Mittwoch um zwölf Uhr.
Bitte kommen Sie am Dienstag, den 10. November, um acht.
Das Büro ist Montag bis Freitag von 8 bis 16.30 Uhr offen.`,
  Dutch: `De loodgieter komt donderdag 5 november om half elf.
We zien elkaar vrijdag om kwart over twee.
Uw afspraak is op 12 november om 9.45 uur.
De boot vertrekt om kwart voor zes 's avonds.
De deuren gaan zaterdag om 19 uur open.
Het pakket komt morgen tussen 9 en 12 uur.
Uw vlucht gaat op 14 november om 6.20 uur.
De les is woensdag om twaalf uur.
Kom dinsdag 10 november om acht uur.
Het kantoor is maandag tot vrijdag van 8 tot 16.30 uur open.`,
  French: `Le plombier vient jeudi 5 novembre à dix heures et demie.
On se retrouve vendredi à deux heures et quart.
Votre rendez-vous est le 12 novembre à 9 h 45.
Le ferry part à six heures moins le quart du soir.
Ouverture des portes samedi à 19 h.
Le colis arrive demain entre 9 h et 12 h.
Votre vol part le 14 novembre à 6h20.
Le cours est mercredi à midi.
Venez le mardi 10 novembre à 8 heures.
Le bureau est ouvert du lundi au vendredi de 8 h à 16 h 30.`,
  Spanish: `El fontanero viene el jueves 5 de noviembre a las diez y media.
Quedamos el viernes a las dos y cuarto.
Su cita es el 12 de noviembre a las 9:45.
El ferry sale a las seis menos cuarto de la tarde.
Las puertas abren el sábado a las 19 h.
El paquete llega mañana entre las 9 y las 12.
Su vuelo sale el 14 de noviembre a las 6:20.
La clase es el miércoles a mediodía.
Venga el martes 10 de noviembre a las ocho.
La oficina abre de lunes a viernes de 8 a 16:30.`,
  Italian: `L’idraulico viene giovedì 5 novembre alle dieci e mezza.
Ci vediamo venerdì alle due e un quarto.
Il Suo appuntamento è il 12 novembre alle 9.45.
Il traghetto parte alle sei meno un quarto di sera.
Le porte aprono sabato alle 19.
Il pacco arriva domani tra le 9 e le 12.
Il volo parte il 14 novembre alle 6:20.
La lezione è mercoledì a mezzogiorno.
Venga martedì 10 novembre alle ore 8.
L’ufficio è aperto dal lunedì al venerdì dalle 8 alle 16.30.`,
  Portuguese: `O canalizador vem na quinta-feira, 5 de novembro, às dez e meia.
Encontramo-nos na sexta às duas e um quarto.
A sua consulta é a 12 de novembro às 9h45.
O barco parte às seis menos um quarto da tarde.
As portas abrem no sábado às 19 horas.
A encomenda chega amanhã entre as 9 e as 12.
O voo parte a 14 de novembro às 6:20.
A aula é na quarta ao meio-dia.
Venha na terça, 10 de novembro, às oito horas.
O escritório abre de segunda a sexta das 8 às 16:30.`,
  Polish: `Hydraulik przyjdzie w czwartek 5 listopada o wpół do jedenastej.
Spotykamy się w piątek kwadrans po drugiej.
Pana wizyta jest 12 listopada o 9:45.
Prom odpływa za kwadrans szósta wieczorem.
Drzwi otwieramy w sobotę o 19.
Paczka przyjdzie jutro między 9 a 12.
Lot jest 14 listopada o 6:20 rano.
Lekcja jest w środę w południe.
Proszę przyjść we wtorek 10 listopada o ósmej.
Biuro jest czynne od poniedziałku do piątku od 8 do 16.30.`,
}
/**
 * Days of the month come first, in two digits, then the hours in the order told. The ferry names
 * no day, so its entry is “5:45” alone, and “Monday to Friday” is expected to give its two hours
 * and no day.
 */
const times = [
  '05 10:30',
  '06 2:15',
  '12 9:45',
  '5:45',
  '07 7:00',
  '03 9:00 12:00',
  '14 6:20',
  '04 12:00',
  '10 8:00',
  '8:00 4:30',
]

/**
 * Position is the only link here: a line left out in the middle of a block would hold every later
 * letter of that language against the wrong time. A letter added to the blocks needs its entry at
 * the same place in `times`.
 */
const rows = Object.entries(letters).flatMap(([language, all]) =>
  all.split('\n').map((letter, at) => [language, letter, times[at]!] as const),
)

test.each(rows)('%s: “%s” is %s', (_, letter, time) => {
  // Months count from zero, so 10 is November. From Monday the 2nd, “tomorrow” is 03 and “Friday”
  // is 06. Only `Date` is replaced, and it has to be before the letter is read.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10) })
  // A letter in which nothing is found gives two empty lists, so the row fails on the comparison
  // below and shows what was expected.
  const { days = [], clocks = [] } = timesTold(withWholeTimes(letter)) ?? {}
  // 19 becomes 7:00 and 16:30 becomes 4:30, while 12 leaves a remainder of 0 and is put back to
  // 12. Thus 5:45 and 17:45 read the same.
  const hours = clocks.map(({ h, mi }) => `${h % 12 || 12}:${String(mi).padStart(2, '0')}`)
  // The real clock returns before the comparison, since a failed `expect` throws and would leave
  // the set date to the next row.
  vi.useRealTimers()
  expect([...days.map((day) => day.slice(-2)), ...hours].join(' ')).toBe(time)
})
