// The app names its own build, which may not be the newest.
require(`${process.env.KELVO_MAIN_FOLDER || '../dist/main'}/engine/mail/sync-script.cjs`)
