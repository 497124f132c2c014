/** Marks of the coding agents' programs, one path each on a 24 by 24 grid. */
export const AGENT_CLI_LOGO_PATHS = {
  claude:
    'M12 2l1.9 6.2 5.9-2.7-3.6 5.4L22 12l-5.8 1.1 3.6 5.4-5.9-2.7L12 22l-1.9-6.2-5.9 2.7 3.6-5.4L2 12l5.8-1.1L4.2 5.5l5.9 2.7z',
  codex: 'M8 3H4v18h4v-2.5H6.5v-13H8zM16 3v2.5h1.5v13H16V21h4V3zM12 8l4 4-4 4-4-4z',
  kimi: 'M14.5 2.5a9.7 9.7 0 1 0 7 12.3A8 8 0 0 1 14.5 2.5zM18.5 4l1.1 2.9 2.9 1.1-2.9 1.1-1.1 2.9-1.1-2.9L14.5 8l2.9-1.1z',
} as const
