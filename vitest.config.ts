import { defineConfig } from 'vitest/config'

// Rules and the server run as plain Node.js; everything else gets a page.
const rules = ['src/rules/**/*.test.ts', 'scripts/**/*.test.ts']

export default defineConfig({
  test: {
    projects: [
      // Rules keep nothing that could outlive a test, so their files share one ground, which takes half the time.
      { test: { name: 'rules', environment: 'node', include: rules, isolate: false } },
      { test: { name: 'server', environment: 'node', include: ['server/**/*.test.ts'] } },
      {
        test: {
          name: 'page',
          environment: 'jsdom',
          environmentOptions: { jsdom: { url: 'http://localhost/' } },
          include: ['src/**/*.test.ts'],
          exclude: rules,
          setupFiles: ['tests/support/page-setup.ts'],
          restoreMocks: true,
        },
      },
    ],
  },
})
