declare module '#core/late' {
  interface Offers {
    /** The address of the worker's script, which lies at the site's root. */
    workerScript(): string
  }
}

export {}
