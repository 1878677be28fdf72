/*
 * Checks the rewriting of ZIP archives on real ones made with fflate. Each test packs a few files,
 * passes changes or new names to replaceMembers or withTexts, and unpacks the result again.
 * Unpacking shows no dates or rights, so listOf reads those from the raw bytes.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { replaceMembers, withTexts } from '#files/archives/replace-members'

const archive = (files: Record<string, Uint8Array>) => new Blob([zipSync(files) as BlobPart])
const open = async (blob: Blob | null) => unzipSync(new Uint8Array(await blob!.arrayBuffer()))

test('members are replaced, added and left out, and the others stay as they are packed', async () => {
  const noise = Uint8Array.from({ length: 5000 }, (_, place) => (place * 7919) % 251)
  const before = archive({ 'a.txt': strToU8('old secret'), 'b.bin': noise, 'c/d.txt': strToU8('d') })
  const changes = new Map([
    ['a.txt', strToU8('new')],
    ['c/d.txt', null],
    ['é/new.txt', strToU8('added')],
  ])
  const after = await replaceMembers(before, changes)
  const files = await open(after)
  expect(Object.keys(files)).toEqual(['a.txt', 'b.bin', 'é/new.txt'])
  expect([strFromU8(files['a.txt']!), strFromU8(files['é/new.txt']!)]).toEqual(['new', 'added'])
  expect(files['b.bin']).toEqual(noise)
  // What was taken out is not left between the others.
  expect(new TextDecoder('latin1').decode(await after!.arrayBuffer())).not.toContain('old secret')
  // A second rewrite uses the list that the first one wrote, so wrong places in it would show
  // here.
  expect(Object.keys(await open(await replaceMembers(after!, new Map([['b.bin', null]]))))).toEqual([
    'a.txt',
    'é/new.txt',
  ])
})

test('a file that was changed or renamed can still be started, and one that only moved keeps its date', async () => {
  const mtime = new Date(2019, 2, 4)
  // The rights lie in the upper half of the four attribute bytes, hence the shift by 16.
  const program = { os: 3, attrs: 0o100755 << 16, mtime } as const
  const files = { 'bin/run': [strToU8('#!/bin/sh'), program], 'bin/go': [strToU8('go'), program] } as const
  const before = new Blob([zipSync(files as never) as BlobPart])
  const moved = new Map([['bin/go', 'bin/größer']])
  const after = (await replaceMembers(before, new Map([['bin/run', strToU8('#!/bin/bash')]]), moved))!
  expect(Object.keys(await open(after))).toEqual(['bin/run', 'bin/größer'])
  // The changed file is packed anew and takes only system and attributes from its old record, so
  // its date is today's.
  expect(await listOf(after)).toEqual([
    { rights: 0o100755, year: new Date().getFullYear() },
    { rights: 0o100755, year: 2019 },
  ])
})

/** What the list at the end of an archive says of its files. */
async function listOf(archive: Blob): Promise<{ rights: number; year: number }[]> {
  const view = new DataView(await archive.arrayBuffer())
  // A list record has at least 46 bytes, so the last place where one can start is byteLength - 46.
  const places = Array.from({ length: view.byteLength - 45 }, (_, at) => at)
  return places
    .filter((at) => view.getUint32(at, true) === 0x02014b50)
    .map((at) => ({ rights: view.getUint16(at + 40, true), year: (view.getUint16(at + 14, true) >> 9) + 1980 }))
}

test('an archive behind a program is packed anew', async () => {
  const bytes = new Uint8Array(await archive({ 'a.txt': strToU8('old'), 'b.txt': strToU8('b') }).arrayBuffer())
  // The ten bytes in front make every place in the archive ten too low. No list is found where the
  // end record points, replaceMembers gives null, and withTexts packs all files again.
  const moved = new Blob([strToU8('#!/bin/sh\n') as BlobPart, bytes])
  const files = await open(await withTexts(moved, [['a.txt', 'new']]))
  expect(Object.entries(files).map(([name, content]) => [name, strFromU8(content)])).toEqual([
    ['a.txt', 'new'],
    ['b.txt', 'b'],
  ])
})
