/*
 * Builds small ZIPs in memory, changes them through `replaceMembers` or `withTexts`, and unpacks
 * the result with fflate to compare names and contents. One check searches the raw bytes instead,
 * since unpacking would not show leftovers between the members.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { replaceMembers, withTexts } from '#files/rezip'

const archive = (files: Record<string, Uint8Array>) => new Blob([zipSync(files) as BlobPart])
const open = async (blob: Blob | null) => unzipSync(new Uint8Array(await blob!.arrayBuffer()))

test('members are replaced, added and left out, and the others stay as they are packed', async () => {
  // A fixed formula gives the same bytes on each run: 0, 138, 25 and so on.
  const noise = Uint8Array.from({ length: 5000 }, (_, place) => (place * 7919) % 251)
  const before = archive({ 'a.txt': strToU8('old secret'), 'b.bin': noise, 'c/d.txt': strToU8('d') })
  const changes = new Map([
    ['a.txt', strToU8('new')],
    ['c/d.txt', null],
    ['é/new.txt', strToU8('added')],
  ])
  const after = await replaceMembers(before, changes)
  const files = await open(after)
  // The order counts too: a replaced member keeps its place, and an added one comes last.
  expect(Object.keys(files)).toEqual(['a.txt', 'b.bin', 'é/new.txt'])
  expect([strFromU8(files['a.txt']!), strFromU8(files['é/new.txt']!)]).toEqual(['new', 'added'])
  expect(files['b.bin']).toEqual(noise)
  // What was taken out is not left between the others.
  expect(new TextDecoder('latin1').decode(await after!.arrayBuffer())).not.toContain('old secret')
  // Changes the result once more, so it must itself be an archive that can be changed.
  expect(Object.keys(await open(await replaceMembers(after!, new Map([['b.bin', null]]))))).toEqual([
    'a.txt',
    'é/new.txt',
  ])
})

test('an archive behind a program is packed anew', async () => {
  const bytes = new Uint8Array(await archive({ 'a.txt': strToU8('old'), 'b.txt': strToU8('b') }).arrayBuffer())
  // The ten bytes in front shift the archive, so the offsets written in it no longer fit the blob.
  const moved = new Blob([strToU8('#!/bin/sh\n') as BlobPart, bytes])
  const files = await open(await withTexts(moved, [['a.txt', 'new']]))
  expect(Object.entries(files).map(([name, content]) => [name, strFromU8(content)])).toEqual([
    ['a.txt', 'new'],
    ['b.txt', 'b'],
  ])
})
