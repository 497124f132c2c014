export type * from './api.ts'
export { createHost } from './host.ts'
