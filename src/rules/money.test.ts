import { expect, test } from 'vitest'
import { pricesOn, sumIn } from '#rules/money'
import { expectLittleWork, expectQuick } from '../../tests/support/hostile'

const listed = (text: string) =>
  text
    .split(/\||\n/)
    .map((one) => one.trim())
    .filter(Boolean)

const sums = listed(`
  €48 | 48 € | 48,50 € | 48.50€ | € 48,- | EUR 48,50 | 48 EUR | 48,- Euro | 48 euros | ab 48 Euro pro Nacht | 1.299,00 € | 1 299,00 € | 1299 EUR | Eur 5
  $48 | US$48 | USD 48 | 48 USD | 48 US$ | 48 dollars | 48 Dollar | A$ 12 | NZ$12.00 | HK$ 120 | $1,299.00 | CAD 48.00 | 48 CAD | 50 cents | $0.99
  £5 | £ 5.00 | GBP 5 | 48 pounds | 48 pounds sterling | 20 Pfund | 99p | 50p each
  CHF 48.50 | CHF 48.– | CHF 1'250.- | 48 CHF | Fr. 48.50 | 3 knives Fr. 22.50. | Fr. 48.- | Fr. 48.– | Fr. 48 | 48 Fr. | 48.50 Fr | SFr. 12.50 | sFr. 12.50 | 1’250 Franken | 48 francs | 48 franchi | 48 francos suizos | 80 Rappen
  48 Kč | 4 800 Kč | 48 kr | 48 kr. | kr 48 | kr. 48,50 | 499:- | 499,- | 48 SEK | NOK 499 | 48 kronor | 48 Kronen | 48 zł | 48,90 zł | 48 złotych | 48 PLN | 4 990 Ft | 990 Ft | 12.990 Ft | 4 990 forint | 4990 HUF | 48 lei | 48,90 RON | 48 лв.
  480 ₽ | 480 руб. | 480 рублей | 480 грн | ₴480 | 480 TL | 49,90 TL | ₺90 | 480 TRY | 48 ₪ | 480 دينار
  ₹480 | ₹1,20,000 | Rs. 480 | Rs 480 | Rs.480/- | 480/- | 1,150/= | 6 500 F CFA | 6500 FCFA | 10rb | INR 480 | 480 rupees | 480 roupies | PKR 480
  ¥4800 | 4800円 | 4,800 円 | 48元 | 48 元 | 12.8万元 | 10块钱 | ￥48 | RMB 48 | CNY 48 | 48人民币 | ₩9000 | 9,000원 | 5만원 | NT$480 | 480 บาท | ฿480 | 480.000 đ | 480.000₫ | Rp 480.000 | Rp480.000 | RM48.90 | 48 yen | 48 yuan
  R$ 9,90 | 48 reais | 48 pesos | MXN 480 | 480 COP | S/ 48.00 | R 499.00 | R1 299 | KSh 480 | KES 480 | ₦480 | AED 48 | 48 dirhams
  SEK 1 299 | AED 1,200 | LKR 2,500 | Php 480.00 | TSh 15,000 | 250 ر.س | 35 bucks | then 9.99/month | 4,99 pro Monat | fifty euros | zwanzig Franken | veinte dólares
  ٣٥٠ ر.س | ٣٥٠٫٥٠ ر.س. | ١٬٢٠٠ د.إ | د.ك ١٢ | ٣٥٠ ريال | ریال ۱٬۳۵۱ | ۳۵۰٬۰۰۰ تومان | ₹१,३५० | १३५० रु | ১,৩৫০৳ | ١٢٠ € | \u200f1,350.50 \u200f₪ | １２００円 | 48 ευρώ | 1.350 RSD
  48 euroa | 48 eurot | 48 eura | 48 eurų | 48 euró | 48 eiro | 48 evrov | 48 евро | 25 ლარი | 5 000 тенге | 450 динара | 3만 5천원`)

const others = listed(`
  5 a/b | x = 5/=6 | Fr. 8 | Fr. 24.12., 19 Uhr | Fr. 24.12. | Fr. 24.10., 19 Uhr | Fr. 1.05. | Fr. 8.00–12.00 Uhr | Fr. 8.00 - 12.00 | Fr. 9.30 Uhr | fr. 8 | fr. 8.00–12.00 | Mo–Fr 8–18 Uhr | Fr 8–12 | Do 7 Fr 8 Sa 9 | Mo Di Mi Do Fr 5 6 7 | Fr., 8. Mai | Fr. 24.–So. 26. Mai | Fr 18:30
  24. Dezember | 24.12.2026 | 2026-12-24 | 12/24/26 | 24.–26. Mai | 2026元旦 | 12:30 | 8.30 a.m. | um 8 :-) | 19 h 30 | 14 Uhr | May 5 | 1990–1995 | 12月24日 | 3 元件
  6 ft | 6 ft long | 500 ft above the sea | 5,280 ft | 100 Ft Extension Cord | 25 ft hose | 5 km | 48 kg | 2 TL Zucker | 1,5 TL Salz | 2-3 TL Öl | 48 cm | 4K 2160p | 1080p | 5 pounds of flour | Weight: 5.5 pounds | Item weight 12 pounds | 0.5 ct diamond | 30 ct eggs | 2 Pfund Mehl | Größe S/36 | Size R 16 | 205/55 R16 91V | 50 %
  PHP 8 | PHP 8.3 | Version 4.2 | v2.0.1 | TRY 30 DAYS FREE | try 3 times | PHP 8.2.12 | Node 20 | 5 won, 3 lost | Mon–Fri 9.00/day | one euro zone | Windows 11 | RS 232 | RS-485 | COP 28 | Audi RS 3 | CSS 3 | Firefox 128.0 | iOS 18.2 | R2D2 | R32
  Leeds vs 3 others | Leeds 2 - 1 York | Team A vs. 5 others | Psalm 48 | Article 5.1 | § 12.3 | Chapter 3.2 | No. 48 | Nr. 48 | INR 2.5 | 3:1 | 2 – 1
  079 123 45 67 | 0791234567 | +41 79 123 45 67 | Call 0800 123 456 | (030) 12 34 56 | Room 48 | Seat 12A | Row 3, seat 12 | 2 Crowns Street | Euro 2028 in June | Euro 6 diesel | 48 people | 48 reviews | 4.5 stars | 4,8 von 5 | Step 1 of 3
  8001 Zürich | SW1A 1AA | 10117 Berlin | 2 free lessons | 5 Kinder | 7 days | Top 10 | Total 12 | Total: 3 items | Total 12.30 km | Total time 12:30 | Gesamt 4.5 von 5 | 2 kroner-Fans | Krone 5 | Freitag 8 | 48 leidenschaftliche Köche | 3 Lektionen | Yen 5 | R. 5 | 5 R | RSVP by 5 May | IBAN CH93 0076 2011 | 3 yenilik
  5 francophones | 12 Frauen | 8 French lessons | 5 eurovision songs | 3 dollarized economies | 5 rupture | 100 원칙 | 5 Europa | 6 Eurostars | 5 tlačítek | 5 pesosweet`)

test.each(sums)('%s is a price', (text) => expect(sumIn(text)).not.toBe(''))
test.each(others)('%s is none', (text) => expect(sumIn(text)).toBe(''))

test.each([
  ['Total 61.00'],
  ['Gesamt: 61.00'],
  ['Zu zahlen 61.00'],
  ['Importe total: 61,00'],
  ['Prix: 48.50'],
  ['Preis 48.50 pro Person'],
  ['合计 61.00'],
  ['Service fee 3.20'],
  ['inkl. MwSt. 19,90'],
  ['CHF\n48.50', 'CHF 48.50'],
  ['Row 3\n38.00\nFranken\nYour name', '38.00 Franken'],
  ['تذكرة\n٣٥٠\nر.س\nالاسم', '٣٥٠ ر.س'],
  ['Preise in CHF\nSaal 38.00\nGalerie 24.00\nBeginn um 19 Uhr', 'Saal 38.00\nGalerie 24.00'],
  ['Total 12.30 km\nTotal time 12.30 h\nGesamt 4.5 von 5\nRow\n12\n8\nMay\nSaal 38.00', ''],
])('what a page costs: %s', (text, lines = text) => expect(pricesOn(text)).toEqual(lines ? lines.split('\n') : []))

test.each([
  ['Lamp 1.299,00 € with VAT', '1.299,00 €'],
  ['now 1 299 €, was 1 500 €', '1 299 €'],
  ['from CHF 80 a night', 'CHF 80'],
  ['nur 49,- Euro', '49,- Euro'],
  ['Fr. 48.50', 'Fr. 48.50'],
  ['In totale fr. 161.00', 'fr. 161.00'],
  ['4 990 Ft', '4 990 Ft'],
  ['Svéd, 60 perc 15 800 Ft\nThai, 60 perc', '15 800 Ft'],
  ['التذكرة ٣٥٠ ر.س للشخص', '٣٥٠ ر.س'],
  ['Brought to your home for ₹350: choose one', '₹350'],
  ['직거래 3만 5천원, 택배 가능', '3만 5천원'],
])('a sum is given as it is written: %s', (text, sum) => expect(sumIn(text)).toBe(sum))

test('takes no long time for any page', () => {
  expectQuick(pricesOn, ['1', '1.', '$', '1 ', 'CHF\n', 'a 5 weigh '])
  const list = Array.from({ length: 4000 }, (_, place) => `Tea number ${place}, a pot of it for 12.50 €`).join('\n')
  expectLittleWork(() => pricesOn(list))
})
