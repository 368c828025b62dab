import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

/** The browser reads each file on one core, so the editor's libraries are files of their own. */
const LIBRARIES = [
  { name: 'prosemirror', test: /node_modules.prosemirror-/ },
  // Its part for React would take React along, and then every page would need this file.
  { name: 'tiptap', test: /node_modules.@tiptap.(?!react)/ },
  { name: 'markdown', test: /node_modules.markdown-it/ },
]

export default defineConfig({
  root: fileURLToPath(new URL('src', import.meta.url)),
  publicDir: 'renderer/public',
  plugins: [react()],
  logLevel: 'warn',
  build: {
    emptyOutDir: true,
    // The pages only ever run in a current Chromium, and come from the disk.
    target: 'chrome131',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000,
    reportCompressedSize: false,
    rolldownOptions: { checks: { pluginTimings: false }, output: { codeSplitting: { groups: LIBRARIES } } },
  },
})
