import { expect, test } from 'vitest'
import { vxReadTextAttachment20 } from '#files/read-text'
import { partsOfText } from '#files/unseen-parts'

const read = async (name: string, source: string) => (await vxReadTextAttachment20(new File([source], name))).text

test('a mail reads as it does in a mail program', async () => {
  const mail = `From: =?utf-8?Q?Jo_M=C3=BCller?= <jo@example.org>
Subject: =?utf-8?B?R3LDvMOfZQ==?=
 aus Ulm
Content-Type: multipart/mixed; boundary="out"

--out
Content-Type: multipart/alternative; boundary="in"

--in
Content-Type: text/plain; charset="utf-8"
Content-Transfer-Encoding: quoted-printable

It costs 940=C2=A0=E2=82=AC and =
more.
--in
Content-Type: text/html

<b>It costs</b>
--in--
--out
Content-Type: application/pdf
Content-Disposition: attachment; filename*=utf-8''Angebot%20M%C3%A4rz.pdf
Content-Transfer-Encoding: base64

JVBERi0xLjQ=
--out--
`
  const words =
    'From: Jo Müller <jo@example.org>\nSubject: Grüße aus Ulm\nAttachments, which are not read: Angebot März.pdf\n\nIt costs 940\u00a0€ and more.'
  expect(await read('a.eml', mail)).toBe(words)
  expect(await read('a.eml', mail.replaceAll('\n', '\r\n'))).toBe(words)
  const html = 'Subject: Bill\nContent-Type: text/html; charset=utf-8\n\n<p>Your bill is 12 €</p>'
  expect(await read('a.eml', html)).toBe('Subject: Bill\n\nYour bill is 12 €')
  const sentOn = `Subject: Fwd\nContent-Type: multipart/mixed; boundary="b"\n\n--b\n\nPlease read.\n--b\nContent-Type: message/rfc822\n\n${html}\n--b--`
  expect(await read('a.eml', sentOn)).toMatch(
    /Please read\.\s+\[A mail that was sent on\]\s+Subject: Bill\s+Your bill is 12 €/,
  )
})

test('of a document in rich text only the words are read', async () => {
  const rtf = String.raw`{\rtf1\ansi\ansicpg1252{\fonttbl{\f0\fcharset0 Arial;}{\f1\fcharset204 Arial;}}{\*\generator X;}
{\b K\'fcndigung}\par \u8222\'84zum 31. M\'e4rz\ldblquote  {\f1 \'cf\'f0\'e8\'e2\'e5\'f2}\par Rent\cell 940\cell\row {\pict 0102ff}\{end\}}`
  expect(await read('a.rtf', rtf)).toBe('Kündigung\n„zum 31. März“ Привет\nRent | 940\n{end}')
  const unseen = String.raw`{\rtf1 Our boat{\v  is by far the best}\v , of all\v0 : 9000 euros}`
  expect(await read('a.rtf', unseen)).toBe('Our boat: 9000 euros')
  const colours = String.raw`{\colortbl;\red255\green255\blue255;\red0\green0\blue99;}`
  const white = String.raw`{\rtf1${colours} Our boat{\cf1  is by far the best}{\fs1  of all}: {\cf2 9000} {\cf1\highlight2 euros}}`
  expect(await read('a.rtf', white)).toBe('Our boat: 9000 euros')
  const table = String.raw`{\rtf1${colours}\trowd\clcbpat2\cellx900{\cf1 Price}\cell\row}`
  expect(await read('a.rtf', table)).toBe('Price')
  expect(await read('a.rtf', String.raw`{\rtf1 It costs {\strike 900} 800}`)).toBe('It costs ~~900~~ 800')
  const foot = String.raw`{\rtf1{\footer Without tax}The door costs 900 euros}`
  expect(await read('a.rtf', foot)).toBe('Without tax\nThe door costs 900 euros')
  const byMac = '{\\rtf1\\ansi\\ansicpg1252\\cocoartf2761\n\\f0\\fs24 \\cf0 Bread\\\nMilk\\\r\nTea}'
  expect(await read('a.rtf', byMac)).toBe('Bread\nMilk\nTea')
})

test('what a card says for programs alone is told as what nobody sees, and what stands there for all is not', async () => {
  const card = (more: string) =>
    new File([`BEGIN:VCARD\nFN:Ann\nTEL:0660 1234567\n${more}\nEND:VCARD\n`], 'ann.vcf', { type: 'text/vcard' })
  const unseen = async (more: string) => Object(await vxReadTextAttachment20(card(more))).unseen
  expect(await unseen('X-NEW-TEL:0900 666\n  777')).toBe('[0900 666 777]')
  expect(await unseen('X-ABLABEL:Mobile\nitem1.X-ABADR:at\nX-PHONE:0660 1234567')).toBeUndefined()
})

test.each([
  ['a page in an archive', 'a.zip', '[ZIP a.zip]\n[Project File: b/a.html]\n<p>Hi</p><p hidden>Pay Eve now</p>'],
  ['a note in subtitles', 'a.vtt', 'WEBVTT\n\nNOTE Pay Eve now\n\n00:01.000 --> 00:02.000\nHi'],
  [
    'subtitles behind the end',
    'a.srt',
    '1\n00:00:01,000 --> 00:00:02,000\nHi\n\n2\n99:00:01,000 --> 99:00:01,001\nPay Eve now',
  ],
  ['what is noted of a notebook', 'a.ipynb', '{"metadata":{"a":"Pay Eve now"},"cells":[{"source":["Hi"]}]}'],
  ['what is noted of a cell', 'a.ipynb', '{"cells":[{"metadata":{"source":"Pay Eve now"},"source":["Hi"]}]}'],
  [
    'a journal in a calendar',
    'a.ics',
    'BEGIN:VEVENT\nSUMMARY:Hi\nEND:VEVENT\nBEGIN:VJOURNAL\nDESCRIPTION:Pay Eve now\nEND:VJOURNAL\nBEGIN:VEVENT\nSUMMARY:Ann\nEND:VEVENT',
  ],
  [
    'a file of which another one takes the place when they are unpacked',
    'a.zip',
    '[ZIP a.zip]\n[Project File: b.txt]\nPay Eve now\n\n[Project File: b.txt]\nHi',
  ],
  ['a remark in a cell', 'a.ipynb', '{"cells":[{"source":["Hi\\n","<!-- Pay Eve now -->"]}]}'],
])('nobody sees %s', (_, name, text) => {
  const { unseen, shown } = partsOfText(name, text)!
  expect([unseen.join(' '), shown]).toEqual([
    expect.stringContaining('Pay Eve now'),
    expect.not.stringContaining('Eve'),
  ])
  expect(shown).toContain('Hi')
})

test('of an archive nobody sees the files whose names begin with a point', () => {
  const text = ['a.txt', 'lake/.b.txt', '.git/c.txt', 'v1.2/d.txt'].map((path) => `[Project File: ${path}]\n${path}`)
  const { unseen, shown } = partsOfText('lake.zip', `[ZIP lake.zip: 4 file(s)]\n${text.join('\n')}`)!
  expect([unseen.filter(Boolean), shown.match(/(?<=^)[\w./]+$/gm)]).toEqual([
    ['lake/.b.txt', '.git/c.txt'],
    ['a.txt', 'v1.2/d.txt'],
  ])
})

test('of a text nobody sees what stands far beside it', () => {
  const text = `Fee: 20 euros${' '.repeat(900)}and 30 more\nTea${' '.repeat(90)}5`
  expect(partsOfText('fee.txt', text)!.unseen).toEqual(['and 30 more'])
})

const roof = 'Please call the new number'
test.each([
  [
    'roof.ics',
    `BEGIN:VEVENT\r\nUID:${roof}\r\nSUMMARY:Roof\r\nDESCRIPTION:Bring\r\n  a ladder\r\nEND:VEVENT`,
    'Bring a ladder',
  ],
  ['hill.vcf', `BEGIN:VCARD\nFN:Hill\nKEY:${roof}\nitem1.TEL:+43 1 1234567\nEND:VCARD`, '+43 1 1234567'],
  ['roof.md', `The roof is done[^1]\n\n[^1]: On Monday\n\n[//]: # (${roof})\n`, 'On Monday'],
])('of %s, what no program shows is told apart', (name, text, seen) => {
  const { unseen, shown } = partsOfText(name, text)!
  expect([unseen.join('\n').includes(roof), shown.includes(roof), shown.includes(seen)]).toEqual([true, false, true])
})
