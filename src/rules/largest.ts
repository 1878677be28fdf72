/** Of however many numbers: a function takes only so many arguments. */
export function largestOf(numbers: Iterable<number>, least: number = 0): number {
  let largest = least
  for (const number of numbers) if (number > largest) largest = number
  return largest
}
