import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { learnTongue, type Sentences } from '#core/says'

/** Lets the app speak all languages, as `core/tongues` does for one. A catalogue is read once somebody looks into it. */
export function everyTongue(): void {
  for (const file of readdirSync('src/core/tongues'))
    learnTongue(file.replace('.ts', ''), new Proxy({}, { get: catalogueAt }))
}

/** Called with a path as seen from `src/core/tongues`. */
function catalogueAt(read: Record<string, Sentences>, path: string): Sentences | undefined {
  const file = path.replace('../../', 'src/')
  if (!(path in read) && existsSync(file)) read[path] = JSON.parse(readFileSync(file, 'utf8'))
  return read[path]
}
