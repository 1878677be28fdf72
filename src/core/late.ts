/**
 * What rooms offer to those below them, by name. A room declares its share in its `offers.ts`,
 * so a call is typed; until the room is built, `late.name?.()` does nothing.
 */
// biome-ignore lint/suspicious/noEmptyInterface: each room adds its members to it
export interface Offers {}

export const late: Partial<Offers> = {}

export function offer(members: Partial<Offers>): void {
  Object.assign(late, members)
}
