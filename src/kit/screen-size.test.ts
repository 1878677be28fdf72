/*
 * Reads the stylesheets under `src` and `web` and compares the pixel widths in their media queries
 * with `widths`.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { widths } from '#kit/screen-size'

/**
 * Both folders are sought from the working directory, so the tests have to start where these two
 * lie.
 */
const styles = ['src', 'web'].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).flatMap((file) =>
    file.endsWith('.css') ? `${folder}/${file}` : [],
  ),
)

test('the styles change at the widths that the scripts know', () => {
  const known: number[] = Object.values(widths)
  // A `max-width` ends one pixel before the next layout begins: 767 counts as 768, which `widths`
  // has, while 768 would count as 769.
  const others = styles.flatMap((file) =>
    Array.from(readFileSync(file, 'utf8').matchAll(/\((min|max)-width: (\d+)px\)/g), ([rule, edge, width]) => ({
      rule: `${file}: ${rule}`,
      from: Number(width) + (edge === 'max' ? 1 : 0),
    })).filter(({ from }) => !known.includes(from)),
  )
  expect(others).toEqual([])
})
