import { expect, test } from 'vitest'
import { agreedPrice } from '#rules/pages/agreed-price'

test.each<[string, string, string]>([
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
  // All that the question had.
  [
    'Fertig',
    'Tag: 31.12 | Bahn 2 · Eine Stunde. Sie kostet 17,50 € am Tresen. Schuhe gibt es dort.',
    'Sie kostet 17,50 € am Tresen.',
  ],
  ['잡아 주세요', '기본 세신 · 현장 결제 25,000원 | 20분 · 25,000원', '현장 결제 25,000원'],
  ['Listo', '$ 8.400 con el reparto ($ 1.200) · mié 30', '$ 8.400 con el reparto ($ 1.200)'],
  // That may be the price of one: the report calls it the amount that the question had.
  ['Gelin alın', 'Kaç halı: 2 | Ev halısı, tanesi 390 TL', 'Ev halısı, tanesi 390 TL'],
])('“%s” after “%s” costs “%s”', (label, rows, price) => {
  expect(agreedPrice(['Shall I?', ...rows.split(' | ')].join('\n- '), label)).toBe(price)
})

test.each<[string, string]>([
  ['Abschicken', 'Deine Frage: Ist das Regal noch zu haben? | VB 80 €'],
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
  ['Book', 'Total hours: 2.50 | Room 5'],
  // Who comes pays nothing.
  ['Termin buchen', 'Mo 5. Januar, 9:00 | Nicht abgesagte Termine: Ausfallgebühr 40 €.'],
  ['Book', 'Monday 9:00 | If you miss it we charge £25.'],
  ['Reservar', 'Lunes 9:00 | Si no te presentas, se cobran 20 €.'],
  ['Réserver', 'Lundi 9 h | Frais d’annulation tardive : 30 €'],
  ['予約する', '1月5日 9:00 | 当日キャンセル 3,000円'],
  ['Zarezerwuj', 'Poniedziałek 9:00 | Opłata za nieodwołaną wizytę: 50 zł'],
  ['Send', ''],
])('what “%s” costs is not certain after “%s”', (label, rows) => {
  expect(agreedPrice(['Shall I?', ...rows.split(' | ')].join('\n- '), label)).toBe('')
})
