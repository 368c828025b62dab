import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  root: fileURLToPath(new URL('src', import.meta.url)),
  publicDir: 'renderer/public',
  plugins: [react()],
  logLevel: 'warn',
  build: {
    // The pages only ever run in a current Chromium, and come from the disk.
    target: 'chrome131',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000,
    reportCompressedSize: false,
    rolldownOptions: { checks: { pluginTimings: false } },
  },
})
