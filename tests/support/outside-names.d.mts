export const reachedInside: string[]
/** Gives back what undoes it. */
export function leadOutside(port: number): () => void
