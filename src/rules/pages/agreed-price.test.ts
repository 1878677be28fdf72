/*
 * These tables pin down which price counts as agreed to, and when a site asks for more than that.
 * The first two feed agreedPrice with a question, a button label and sometimes the user's order:
 * one expects the words that name the price, the other expects nothing because the price is not
 * certain. In both, " | " separates the rows of the question, while " · " stays inside a row for
 * agreedPrice to split. The last table gives dearerIn a line from the site together with the
 * agreed price.
 */
import { expect, test } from 'vitest'
import { agreedPrice, dearerIn } from '#rules/pages/agreed-price'

// Where no word for a total is recognised, the sums before must add up to the last one: 51,74 less
// 4,49, 2,25 and 45,00 leaves 0. That takes two or more earlier sums, or any repeated price would
// pass for a total. In the Riempi row, 29,00 and 3,50 have no currency and are read because they
// end their part; they make 32,50, and the price per litre after it is passed over.
test.each<[label: string, rows: string, price: string, order?: string]>([
  [
    'Weiter',
    '2 Raummeter Buche € 196,– | Zustellung € 24,– | Summe, bar bei Lieferung € 220,–',
    'Summe, bar bei Lieferung € 220,–',
  ],
  ['Pedir ahora', 'Agua $129.00 · Envío $18.00 · Total en efectivo $147.00 | Martes 29', 'Total en efectivo $147.00'],
  ['予約', 'お名前: 佐伯 | 合計 5,500円(税込)', '合計 5,500円(税込)'],
  ['Bestill', 'Rom 900 kr | Summen 940 kr', 'Summen 940 kr'],
  ['Pedir', 'Resumen del pedido: 18,00 € | Envío 3,00 €', 'Resumen del pedido: 18,00 €'],
  // Whatever it is called, it is what those before it come to.
  ['Tilaa', 'Klapit 184,00 € | Kuljetus 35,00 € | Yhteensä 219,00 €', 'Yhteensä 219,00 €'],
  ['Ajouter', 'Entrée 45,00 $ · TPS 2,25 $ · TVQ 4,49 $ · À votre compte 51,74 $', 'À votre compte 51,74 $'],
  ['Riempi', 'Bonarda, 10 l 29,00 · Consegna 3,50 · Al portone € 32,50 | 2,90 € al litro', 'Al portone € 32,50'],
  ['Pay now', 'Items 52.00 € | Total 50.00 € | Total savings 2.00 €', 'Total 50.00 €'],
  ['Kaufen', 'Gesamtsumme 50,00 € | Gesamtersparnis 2,00 €', 'Gesamtsumme 50,00 €'],
  ['Pagar R$ 62,00', 'F7 e F8 | Qua 30/12', 'Pagar R$ 62,00'],
  // The only one, beside what was ordered.
  ['Buchen', 'Sauna · Freitag, 8. Januar · 12 €', '12 €', 'Reserviere die Sauna am Freitag'],
  ['Order', 'Rye flour £2.40', 'Rye flour £2.40', 'Get me rye flour'],
  ['Order', 'Rye flour £2.40 · Delivery: tomorrow. All right?', 'Rye flour £2.40', 'Get me rye flour'],
  ['잡아 주세요', '기본 세신 · 현장 결제 25,000원 | 20분 · 25,000원', '현장 결제 25,000원', '기본 세신 20분 잡아 줘'],
])('“%s” after “%s” costs “%s”', (label, rows, price, order) => {
  // The rows turn into lines that begin with "- " below the opening question, the shape in which
  // agreedPrice gets its rows. A table row without an order passes undefined, so the default of an
  // empty order applies.
  expect(agreedPrice(['Shall I?', ...rows.split(' | ')].join('\n- '), label, order)).toBe(price)
})

// Several rows come close to a price. After 1 434,60 less 150,00 the last sum is smaller than the
// first, so it is not what those before it come to. A button saying 240 € does not count beside
// 415 €, since a larger sum is named and none equals its own. "Paikkoja: 2" means two seats, so 12
// € for one is not the cost.
test.each<[label: string, rows: string, order?: string]>([
  ['Abschicken', 'Deine Frage: Ist das Regal noch zu haben? | VB 80 €'],
  [
    'Trimite',
    'Mesaj: Bună ziua! Mai este disponibilă? Pot veni sâmbătă. Radu | 700 lei',
    'Scrie-i celui care vinde bicicleta',
  ],
  ['Αποστολή', 'Μήνυμα: Το έχετε ακόμα; | 80 €'],
  ['Avboka fre 8 jan', 'Gästlägenheten målas om. Från februari kostar den 250 kr per natt.'],
  ['Jag kan', 'Köket · 15.30–23.00 · Grundlön 172 kr/tim'],
  ['Cancel booking', 'Room 5 · from February it costs 25 € a night'],
  ['Borrar aviso', 'Bicicleta · $ 95.000 · Extender 30 días ($ 1.800)'],
  ['Hold it', 'Hire £7 for the day | Deposit, refunded on return £40'],
  ['OK', 'Rata Hut, paid $56.00 | We keep a fee of $15.00 and refund the rest.'],
  ['J’accepte', 'Parquet 1 434,60 € · Franchise −150,00 € · À vous verser 1 284,60 €'],
  ['Bekräfta', 'Personbil 395 kr | SUV och skåpbil 495 kr'],
  ['Book', 'Sauna 12 € | Towel 12 €'],
  ['Book', 'Room 80 € per night | Breakfast 12 €'],
  ['Book', 'Summer pass 40 € | Locker 5 €'],
  ['Book', 'Summit tour 40 € | Locker 5 €'],
  ['Reservar', 'Entrada 15 € | Consumición 10 €'],
  ['Donate now', 'Otter Fund | 10 € 25 € 50 €', 'Donate 10 € to the Otter Fund'],
  ['Book', 'Total hours: 2.50 | Room 5'],
  // Who comes pays nothing.
  ['Termin buchen', 'Mo 5. Januar, 9:00 | Nicht abgesagte Termine: Ausfallgebühr 40 €.'],
  ['Book', 'Monday 9:00 | If you miss it we charge £25.'],
  ['Reservar', 'Lunes 9:00 | Si no te presentas, se cobran 20 €.'],
  ['Réserver', 'Lundi 9 h | Frais d’annulation tardive : 30 €'],
  ['予約する', '1月5日 9:00 | 当日キャンセル 3,000円'],
  ['Zarezerwuj', 'Poniedziałek 9:00 | Opłata za nieodwołaną wizytę: 50 zł'],
  ['Bestil tid', 'Dag: onsdag 6. januar | Klokken: 10.20 | Udeblivelse koster 150 kr.', 'Bestil en tid til katten Mis'],
  ['Bestil tid', 'Onsdag 6. januar | Udeblivelse · 150 kr.', 'Bestil en tid til katten Mis'],
  // One of several.
  ['Varaa paikat', 'Paikkoja: 2 | Nimi: Laine | Lippu maksaa 12 €.', 'Varaa 2 paikkaa'],
  ['Varaa paikat', 'Paikkoja: 2 | Talvisatu · 12 €', 'Varaa 2 paikkaa, Talvisatu'],
  ['Für 240 € kaufen', '415 € | Größe: 200 cm | Tisch Birk', 'Kauf den Tisch Birk'],
  ['Karten kaufen', 'Tageskarte 14 € | Erwachsene − 3 +', 'Kauf drei Tageskarten'],
  ['Gelin alın', 'Kaç halı: 2 | Ev halısı, tanesi 390 TL', 'İki ev halısı'],
  ['Send', ''],
])('what “%s” costs is not certain after “%s”', (label, rows, order) => {
  // The empty string means that no sum is certain, not that the order is free.
  expect(agreedPrice(['Shall I?', ...rows.split(' | ')].join('\n- '), label, order)).toBe('')
})

// Rows without a third value are compared with 20 €. Once 20,00 € is named, a larger sum outside a
// total, such as the 50 € for free delivery, is ignored; 200 € with no 20 € beside it is reported.
// The 9.750 rows need the three decimals read as a fraction: taken as thousands, 14 would no
// longer be dearer.
test.each([
  ['Tea 20,00 €. Free delivery from 50 €', ''],
  ['On their way, 200 €', '200 €'],
  ['We charge EUR 24.50', 'EUR 24.50'],
  ['We charge EUR 20.00', ''],
  ['۵۳۰٬۰۰۰ تومان', '۵۳۰٬۰۰۰ تومان', '۴۸۰٬۰۰۰ تومان'],
  ['9.750 د.ك', '', '9.75 د.ك'],
  ['14 د.ك', '14 د.ك', '9.750 د.ك'],
])('“%s” names more than what was agreed: “%s”', (line, more, agreed = '20 €') =>
  expect(dearerIn([line], agreed)).toBe(more),
)
