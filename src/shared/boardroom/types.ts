import type { TerminalLaunchSpec } from '../terminals/launch-spec.ts'

/** What the board left in the Core. The app only reads it. */
export interface BoardroomRecord {
  coreRoot: string
  /** The newest first. */
  debates: BoardroomDebate[]
  /** The newest first. */
  feed: BoardroomFeedRow[]
  feedMeta: {
    file: string
    exists: boolean
    /** When the file was last written. */
    updatedAt: string | null
    /** The time of the newest post that has one. */
    latestTs: string | null
    /** The channels of the posts in `feed`, sorted. */
    channels: string[]
  }
  /** How long both lists are. */
  counts: { debates: number; feed: number }
}

/** The most posts that are read of the feed: the newest. */
export const BOARDROOM_POSTS_READ = 200

export interface BoardroomDebate {
  /** A file name without its folder. */
  file: string
  title: string
  issue: string
  turns: BoardroomTurn[]
}

export interface BoardroomTurn {
  n: number
  agent: string
  /** Empty when the transcript doesn't say, like `time`. */
  role: string
  time: string
  body: string
}

/** One post of an agent. Fields that the app doesn't know pass as they were written. */
export interface BoardroomFeedRow {
  /** ISO 8601. */
  ts?: string
  /** Who posted: an agent, by its id or any of its names, or somebody else. */
  agent?: string
  /** Without its "#". */
  channel?: string
  title?: string
  /** Markdown. */
  body?: string
  messageId?: string
  [field: string]: unknown
}

export interface BoardroomChatLaunch extends TerminalLaunchSpec {
  promptFile: string
  debateFile: string | null
  inquiryFile: string | null
}

export interface BoardroomDebateOptions {
  /** Also hands the outcome to the team's chat service. */
  queueDiscord?: boolean
}

export interface BoardroomDebateLaunch extends TerminalLaunchSpec {
  issue: string
  queueDiscord: boolean
}
