import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { learnTongue, type Sentences } from '#core/says'

/** Takes in all catalogues at once, as `core/tongues` does for one language. */
export function everyTongue(): void {
  const rooms = readdirSync('src').filter((room) => existsSync(`src/${room}/says`))
  for (const tongue of ['de', 'es', 'fr', 'it', 'pt', 'zh']) {
    const catalogue = (room: string): [string, Sentences] => {
      const file = `${room}/says/${tongue}.json`
      return [`../../${file}`, JSON.parse(readFileSync(`src/${file}`, 'utf8'))]
    }
    learnTongue(tongue, Object.fromEntries(rooms.map(catalogue)))
  }
}
