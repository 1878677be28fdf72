import { readdirSync, readFileSync } from 'node:fs'
import { learnTongue, type Sentences } from '#core/says'

/** Takes in all catalogues at once, as `core/tongues` does for one language. */
export function everyTongue(): void {
  const files = readdirSync('src', { encoding: 'utf8', recursive: true }).map((file) => file.replaceAll('\\', '/'))
  const rooms = files.flatMap((file) => /^(.+)\/says\/en\.json$/.exec(file)?.[1] ?? [])
  for (const file of readdirSync('src/core/tongues')) {
    const tongue = file.replace('.ts', '')
    const catalogue = (room: string): [string, Sentences] => {
      const path = `${room}/says/${tongue}.json`
      return [`../../${path}`, JSON.parse(readFileSync(`src/${path}`, 'utf8'))]
    }
    learnTongue(tongue, Object.fromEntries(rooms.map(catalogue)))
  }
}
