import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'
import { RENDERER_CSP } from './src/shared/application/content-security-policy.ts'

const page = join(import.meta.dirname, 'src/renderer')

export default defineConfig({
  root: page,
  base: './',
  plugins: [
    react(),
    {
      // The development server injects inline scripts of its own; it lives without the policy.
      name: 'content-security-policy',
      apply: 'build',
      transformIndexHtml: () => [
        {
          tag: 'meta',
          attrs: { 'http-equiv': 'Content-Security-Policy', content: RENDERER_CSP },
          injectTo: 'head-prepend',
        },
      ],
    },
  ],
  build: {
    target: 'chrome120',
    // Chromium is local: fewer, larger files start faster than many small ones.
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 4000,
    rolldownOptions: { input: [join(page, 'index.html'), join(page, 'popout.html')] },
  },
  server: { host: '127.0.0.1', port: 5183, strictPort: true },
  test: {
    root: import.meta.dirname,
    include: ['src/**/*.test.{ts,tsx}'],
    exclude: ['**/*.e2e.test.ts'],
  },
})
