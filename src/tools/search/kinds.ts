import type { ToolKind } from '#tools/kinds'

/** Searching the web and reading from it. */
export const searchKinds: Readonly<Record<string, ToolKind>> = {}
