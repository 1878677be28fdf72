import type { ToolKind } from '#tools/kinds'

/** Weather, news, prices and whatever else changes by the day. */
export const liveKinds: Readonly<Record<string, ToolKind>> = {}
