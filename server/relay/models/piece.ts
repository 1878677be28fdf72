/** A part of an answer, as it comes. */
export interface Piece {
  content?: string
  reasoning_content?: string
  tool_calls?: unknown[]
  finish_reason?: string
  /** What the server has counted. Stays in the relay. */
  usage?: { prompt: number; completion: number }
}
