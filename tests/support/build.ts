import { existsSync } from 'node:fs'

// In a run of all tests, the app is still being built while the first of them run (scripts/test.mjs).
const { BUILD_COMES: comes } = process.env
while (comes && existsSync(comes)) await new Promise((goOn) => setTimeout(goOn, 100))
