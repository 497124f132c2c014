/** Scripts of a Core load it from here. */
export * from '../application/core/site-config.ts'
