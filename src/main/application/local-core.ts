import { resolve } from 'node:path'

export function ensureLocalCore(root: string): string {
  return resolve(root)
}
