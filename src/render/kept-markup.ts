/** Results that are made again and again from the same text. The ones used last are kept, up to a number of characters. */
export class Kept {
  readonly #limit: number
  readonly #results = new Map<string, string>()
  #size = 0

  constructor(limit: number) {
    this.#limit = limit
  }

  get(key: string): string | undefined {
    const result = this.#results.get(key)
    if (result === undefined) return undefined
    this.#results.delete(key)
    this.#results.set(key, result)
    return result
  }

  set(key: string, result: string): string {
    this.#drop(key)
    this.#results.set(key, result)
    this.#size += key.length + result.length
    for (const oldest of this.#results.keys()) {
      if (this.#size <= this.#limit || oldest === key) break
      this.#drop(oldest)
    }
    return result
  }

  clear(): void {
    this.#results.clear()
    this.#size = 0
  }

  #drop(key: string): void {
    const result = this.#results.get(key)
    if (result !== undefined) this.#size -= key.length + result.length
    this.#results.delete(key)
  }
}
