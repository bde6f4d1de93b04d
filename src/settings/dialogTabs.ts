/*
 * Gives each tab of the settings dialog its icon and the terms by which it can be found.
 * `DIALOG_TABS` is a record over `SettingsTabId`, so type checking fails when a tab has no entry
 * or an entry names no tab. Each list of terms is written as one wrapped text and cut into an
 * array by `words` once, when the module loads. Many terms stand there twice, with and without
 * spaces, as in `keep alive` and `keepalive`, so a new one may need both spellings. A term can
 * belong to several tabs: `voice control` is under `interface` and `audio`.
 */
import AudioLinesIcon from '@lucide/svelte/icons/audio-lines';
import InfoIcon from '@lucide/svelte/icons/badge-info';
import BellDotIcon from '@lucide/svelte/icons/bell-dot';
import DatabaseZapIcon from '@lucide/svelte/icons/database-zap';
import SlidersIcon from '@lucide/svelte/icons/sliders-vertical';
import PersonIcon from '@lucide/svelte/icons/square-user-round';
import type { IconComponent } from '#components/common/iconComponent.ts';
import type { SettingsTabId } from '#settings/tabs.ts';

/**
 * Cuts at a comma followed by white space, which includes a line break and the indent after it, so
 * 'keepalive, keep alive,' and 'languages' on the next line give three terms. Single spaces inside
 * a term stay. Lines may therefore break only after a comma; a term split over two lines would
 * keep the break inside it. `trim` comes first, or the first and last terms would carry the line
 * breaks next to the backticks. A comma after the last term would stay on that term, as no space
 * follows it. `DIALOG_TABS` calls this while the module loads, so it has to be defined above it.
 */
const words = (list: string) => list.trim().split(/,\s+/);

/** How the dialog shows its tabs, and the words that find them. */
export const DIALOG_TABS: Record<SettingsTabId, { icon: IconComponent; keywords: string[] }> = {
  general: {
    icon: SlidersIcon,
    keywords: words(`
      advancedparams, advancedparameters, advanced params, advanced parameters, configuration,
      defaultparameters, default parameters, defaultsettings, default settings, general,
      keepalive, keep alive, languages, notifications, requestmode, request mode,
      systemparameters, system parameters, systemprompt, system prompt, systemsettings,
      system settings, theme, tarnissettings, tarnis settings
    `),
  },
  interface: {
    icon: BellDotIcon,
    keywords: words(`
      allow user location, allow voice interruption in call, allowuserlocation,
      allowvoiceinterruptionincall, always collapse codeblocks, always collapse code blocks,
      always expand details, always on web search, always play notification sound,
      alwayscollapsecodeblocks, alwaysexpanddetails, alwaysonwebsearch,
      alwaysplaynotificationsound, android, auto chat tags, auto copy response to clipboard,
      auto title, autochattags, autocopyresponsetoclipboard, autotitle, beta, call,
      chat background image, chat bubble ui, chat direction, chat tags autogen,
      chat tags autogeneration, chat ui, chatbackgroundimage, chatbubbleui, chatdirection,
      chattagsautogeneration, chatui, copy formatted text, copyformattedtext, default model,
      defaultmodel, design, detect artifacts automatically, detectartifactsautomatically,
      display emoji in call, display username, displayemojiincall, displayusername,
      enter key behavior, enterkeybehavior, expand mode, expandmode, file,
      followup autogeneration, followupautogeneration, fullscreen, fullwidthmode,
      full width mode, haptic feedback, hapticfeedback, high contrast mode, highcontrastmode,
      iframe sandbox allow forms, iframe sandbox allow same origin, iframesandboxallowforms,
      iframesandboxallowsameorigin, imagecompression, image compression, imagemaxcompressionsize,
      image max compression size, interface customization, interface options,
      interfacecustomization, interfaceoptions, landing page mode, landingpagemode, layout,
      left to right, left-to-right, lefttoright, ltr, paste large text as file,
      pastelargetextasfile, reset background, resetbackground, response auto copy,
      responseautocopy, rich text input for chat, richtextinputforchat, right to left,
      right-to-left, righttoleft, rtl, scroll behavior, scroll on branch change, scrollbehavior,
      scrollonbranchchange, select model, selectmodel, settings, show username, showusername,
      stream large chunks, streamlargechunks, stylized pdf export, stylizedpdfexport,
      title autogeneration, titleautogeneration, toast notifications for new updates,
      toastnotificationsfornewupdates, upload background, uploadbackground, user interface,
      user location access, userinterface, userlocationaccess, vibration, voice control,
      voicecontrol, widescreen mode, widescreenmode, whatsnew, whats new, websearchinchat,
      web search in chat
    `),
  },
  audio: {
    icon: AudioLinesIcon,
    keywords: words(`
      audio config, audio control, audio features, audio input, audio output, audio playback,
      audio voice, audioconfig, audiocontrol, audiofeatures, audioinput, audiooutput,
      audioplayback, audiovoice, auto playback response, autoplaybackresponse, auto transcribe,
      autotranscribe, instant auto send after voice transcription,
      instantautosendaftervoicetranscription, language, non local voices, nonlocalvoices,
      save settings, savesettings, set voice, setvoice, sound settings, soundsettings,
      speech config, speech mode, speech playback speed, speech rate, speech recognition,
      speech settings, speech speed, speech synthesis, speech to text engine, speechconfig,
      speechmode, speechplaybackspeed, speechrate, speechrecognition, speechsettings,
      speechspeed, speechsynthesis, speechtotextengine, stt settings, sttsettings,
      text to speech engine, text to speech, textospeechengine, texttospeech, texttospeechvoice,
      text to speech voice, voice control, voice modes, voice options, voice playback,
      voice recognition, voice speed, voicecontrol, voicemodes, voiceoptions, voiceplayback,
      voicerecognition, voicespeed, volume
    `),
  },
  data_controls: {
    icon: DatabaseZapIcon,
    keywords: words(`
      archive all chats, archive chats, archiveallchats, archivechats, archived chats,
      archivedchats, chat activity, chat history, chat settings, chatactivity, chathistory,
      chatsettings, conversation activity, conversation history, conversationactivity,
      conversationhistory, conversations, convos, delete all chats, delete chats, deleteallchats,
      deletechats, export chats, exportchats, import chats, importchats, message activity,
      message archive, message history, messagearchive, messagehistory
    `),
  },
  account: {
    icon: PersonIcon,
    keywords: words(`
      account preferences, account settings, accountpreferences, accountsettings, api keys,
      apikeys, change password, changepassword, jwt token, jwttoken, login, new password,
      newpassword, personal settings, personalsettings, privacy settings, privacysettings,
      profileavatar, profile avatar, profile details, profile image, profile picture,
      profiledetails, profileimage, profilepicture, security settings, securitysettings,
      update account, update password, updateaccount, updatepassword, user account, user data,
      user preferences, user profile, useraccount, userdata, username, userpreferences,
      userprofile
    `),
  },
  about: {
    icon: InfoIcon,
    keywords: words(`
      about app, about me, about Tarnis, about page, about us, aboutapp, aboutme, abouttarnis,
      aboutpage, aboutus, check for updates, checkforupdates, contact, copyright, details,
      community, documentation, source, help, information, license, redistributions, release,
      see whats new, seewhatsnew, settings, software info, softwareinfo, support,
      terms and conditions, terms of use, termsandconditions, termsofuse, social, update info,
      updateinfo, version info, versioninfo
    `),
  },
};
