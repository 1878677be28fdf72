import type { Wish } from '#wishes/wish'

const rooms = import.meta.glob<{ wishes: readonly Wish[] }>('../*/wishes.ts', { eager: true })

/** Everything that people can tell the app to do. Each room brings its own rows by having a `wishes.ts`. */
export const wishes: readonly Wish[] = Object.values(rooms).flatMap((room) => room.wishes)
