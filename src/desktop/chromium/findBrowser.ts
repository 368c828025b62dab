export function findBrowser(): string {
  return process.env.CHROMIUM || 'chromium'
}
