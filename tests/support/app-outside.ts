import type { TestAPI } from 'vitest'
import { type Journey, test } from './app'
import { type OutsideWorld, startOutsideWorld } from './outside-world'

interface WithWorld {
  world: OutsideWorld
}

/** The running app with the web around it: pages can be read, and questions looked up. */
export const testOutside: TestAPI<Journey & WithWorld> = test.extend<WithWorld & Pick<Journey, 'settings'>>({
  // biome-ignore lint/correctness/noEmptyPattern: Vitest reads from here what a fixture needs.
  world: async ({}, use) => {
    const world = await startOutsideWorld()
    await use(world)
    await world.close()
  },
  settings: ({ world }, use) => use(world.settings),
})
