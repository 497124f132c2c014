/** Scripts of a Core load it from here. */
export * from '../application/site-config.ts'
