export interface MemoryStore<Value> {
  get(key: string): Promise<Value | null>
  put(key: string, value: Value): Promise<void>
  delete(key: string): Promise<void>
}

/** Stands in for the browser's store where that cannot be opened, and lasts as long as the page. */
export function memoryUploadStore<Value>(): MemoryStore<Value> {
  const values = new Map<string, Value>()
  return {
    get: async (key) => values.get(key) ?? null,
    put: async (key, value) => void values.set(key, value),
    delete: async (key) => void values.delete(key),
  }
}
