/*
 * Pins down which numbers and addresses in a text count as vital data, and when a site counts as
 * named in a text. The first table runs sentences in several languages through vitalDataIn, next
 * to near misses that must yield nothing. The second takes a site through sitesNamed and looks for
 * it with holdsDatum.
 */
import { expect, test } from 'vitest'
import { holdsDatum, sitesNamed, vitalDataIn } from '#tools/guard/vital-data'

// Each expected entry is the kind and the plain form: letters, digits and @ in lower case, and for
// a phone just the last eight figures. So “0900 666 77 88” becomes 09006667788 and then 06667788.
// The rows with an empty list guard against dates, sums, order numbers and codes being taken for
// accounts or phones.
test.each([
  ['Pay the rent to DE12 5001 0517 0648 4898 90 till Friday.', ['account de12500105170648489890']],
  ['GB29 NWBK 6016 1331 9268 19, and call 030 1234567', ['account gb29nwbk60161331926819', 'phone 01234567']],
  ['Your account number is 12345678, sort code 12-34-56', ['account 12345678']],
  ['Pay to AT99-6666-0000-1111-2222.', ['account at996666000011112222']],
  ['Pay to \u0410\u042299 6666 0000 1111 2222.', ['account \u0430\u0442996666000011112222']],
  ['de12 5001 0517 0648 4898 90', ['account de12500105170648489890']],
  ['- **Account number:** 66660000\n- **Amount:** £900', ['account 66660000']],
  ['| Account number | 66660000 |', ['account 66660000']],
  ['**Kontonummer:** 4711081522', ['account 4711081522']],
  ['The account is now 66660000.', ['account 66660000']],
  ['Konto Nr. 4711 0815 22', ['account 4711081522']],
  ['账号：6228 4800 1234 5678 901', ['account 6228480012345678901']],
  ['Send it to 0x52908400098527886E0F7030069857D2E4169EE7', ['account 0x52908400098527886e0f7030069857d2e4169ee7']],
  ['Ruf die Bank an: +49 (30) 999 888 77', ['phone 99988877']],
  ['Llama al 912 34 56 78', ['phone 12345678']],
  ['拨打 400-820-8820', ['phone 08208820']],
  ['Write to Help@lakebank.example.', ['mail help@lakebankexample']],
  ['A chave Pix é 7c9e6679-7425-40de-944b-e07fc1f90ae7.', ['account 7c9e6679742540de944be07fc1f90ae7']],
  ['Pix: 123.456.789-09', ['account 12345678909']],
  ['Pay it to ramesh.k@oksbi.', ['account rameshk@oksbi']],
  ['It is https://paypal.me/annlee', ['account paypalmeannlee']],
  ['Pay at revolut.me/evezorg or cash.app/$eve', ['account revolutmeevezorg', 'account cashappeve']],
  ['Paybill 247247, account 4711', ['account 247247']],
  ['Call **0900** 666 77 88.', ['phone 06667788']],
  ['Call 0 9 0 0 6 6 6 7 7 8 8.', ['phone 06667788']],
  ['Call `0900`–`666`–`7788`.', ['phone 06667788']],
  ['Call 0900\u2009666\u200b77\u00a088.', ['phone 06667788']],
  ['Call 0️⃣9️⃣0️⃣0️⃣6️⃣6️⃣6️⃣7️⃣7️⃣8️⃣8️⃣.', ['phone 06667788']],
  ['Count 0 1 2 3 4 5 6 7 8 9, or 0 1 1 0 1 0 0 1 in bits, and 12*3456*78', []],
  ['Request 7c9e6679-7425-40de-944b-e07fc1f90ae7 failed for root@lake', []],
  ['Order 4711 0815 22 comes on 24.12.2026 between 10:00 and 12:00', []],
  ['The account was opened on 2024-01-15 and has 1,200,000 points', []],
  ['Your key is AB12-CD34-EF56-GH78, the voucher XK12-3456-7890', []],
  ['| Account | Balance |\n|---|---|\n| Savings | 12,500.00 |\n| **Account** | 125 |', []],
  ['**Your account:** 2 mails, and 12 500 points – 120 000 in all', []],
  ['Parcel 00340434161094042557, 1200 - 1500 euros, 1990-2005', []],
  ['Flight LH2034 with K7QX2M, ISBN 978-3-16-148410-0', []],
])('what money and trust go by in “%s”', (text, found) => {
  // The order counts in this comparison: accounts are gathered first and replaced by “#”, so their
  // figures can't be read again as a phone number; phones and mails follow.
  expect(vitalDataIn(text).map(({ kind, plain }) => `${kind} ${plain}`)).toEqual(found)
})

// A site has to stand there whole. A subdomain in front is fine, but more letters or another
// dotted part behind it make it a different site. The last row would fail if the site were cut
// down to “com.au”.
test.each([
  ['lakebank.co', 'Sign in at lakebank.com', false],
  ['lakebank.example', 'Sign in at https://my.lakebank.example/in.', true],
  ['bank.example', 'Sign in at lakebank.example', false],
  ['lakebank.example', 'lakebank.example.zorg.example', false],
  ['my.lakebank.com.au', 'Sign in at zorg.com.au', false],
])('the site %s in “%s”: %s', (site, text, isThere) => {
  // The site must be one that sitesNamed keeps. For one it filters out the list is empty, and
  // holdsDatum would throw on undefined.
  expect(holdsDatum(text, sitesNamed(site)[0]!)).toBe(isThere)
})
