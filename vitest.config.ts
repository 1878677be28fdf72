import { defineConfig } from 'vitest/config'

// Rules and the server run as plain Node.js; everything else gets a page.
const plain = ['src/rules/**/*.test.ts', 'server/**/*.test.ts', 'scripts/**/*.test.ts']

export default defineConfig({
  test: {
    projects: [
      { test: { name: 'plain', environment: 'node', include: plain } },
      {
        test: {
          name: 'page',
          environment: 'jsdom',
          environmentOptions: { jsdom: { url: 'http://localhost/' } },
          include: ['src/**/*.test.ts'],
          exclude: plain,
          setupFiles: ['tests/support/page-setup.ts'],
          restoreMocks: true,
        },
      },
    ],
  },
})
