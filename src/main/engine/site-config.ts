/** The site's configuration, for the Core's own scripts, which load it from here. */
export * from '../application/core/site-config.ts'
