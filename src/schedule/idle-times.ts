/** In minutes. Whoever thinks for a moment is not idle. */
export const shortestQuiet = 5
/** Between two times of the same routine, or somebody who writes now and then would hear it all day. */
export const leastPause = 30
