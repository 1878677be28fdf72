/** Stands for a reply that held nothing but tool calls. It is never shown, and counts as no answer anywhere. */
export const TOOL_MARKER48 = '[[vexora-tool-calls]]'
