/*
 * Holds the source folder on disk against the table of floors: its folders must be the listed
 * rooms, and a `#room/` import may reach its own floor or a lower one, apart from the types of
 * offers and what the publisher takes from `operations`. Each import that breaks this becomes a
 * line of text, so a failure names the path and the room.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join, sep } from 'node:path'
import { expect, test } from 'vitest'
import { floors, publisher } from './rooms'

// Never loaded: it tells the test runner that a change of any file is one for this test.
import.meta.glob('./**/*.ts')

const source = import.meta.dirname
const floorOf = new Map(floors.flatMap((rooms, floor) => rooms.map((room) => [room, floor])))
const imported =
  /^(?:import|export)(?<types> type)? (?:[^'"]*? from )?'#(?<from>\w+)\/(?<file>[^']+)'|^(?! *(?:\*|\/\/)).*\bimport\('#(?<later>\w+)\//gm

test('each folder is a room on the list', () => {
  const folders = readdirSync(source, { withFileTypes: true }).filter((entry) => entry.isDirectory())
  expect(folders.map((folder) => folder.name).sort()).toEqual([...floorOf.keys()].sort())
})

test('no room imports from a floor above its own, or what is for outsiders', () => {
  expect(readdirSync(source, { encoding: 'utf8', recursive: true }).flatMap(importsFromAbove)).toEqual([])
})

function importsFromAbove(path: string): string[] {
  const [room, ...inside] = path.split(sep)
  const file = inside.at(-1)
  if (!file?.endsWith('.ts') || /\.(?:test|fixture)\.ts$/.test(file)) return []
  // A folder that is not listed gets floor -1, below the ground floor, and an imported name that
  // is not listed gets Infinity: either way the comparison fails and the import is reported.
  const floor = floorOf.get(room ?? '') ?? -1
  return [...readFileSync(join(source, path), 'utf8').matchAll(imported)].flatMap(({ groups = {} }) => {
    const other = groups.from ?? groups.later ?? ''
    // What rooms offer to one another is typed in the terms of both.
    const offered = groups.types && (file === 'offers.ts' || groups.file === 'offers')
    if (other === 'operations' && path === join(publisher)) return []
    return offered || (floorOf.get(other) ?? Infinity) <= floor ? [] : [`${path} imports #${other}`]
  })
}
