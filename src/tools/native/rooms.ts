import type { NativeTool } from '#tools/native'

/** Those that a room brings along for what it does. They join at the start, so this file takes in nothing else. */
export const roomTools: Record<string, NativeTool> = {}

export function addNativeTools(tools: Readonly<Record<string, NativeTool>>): void {
  Object.assign(roomTools, tools)
}
