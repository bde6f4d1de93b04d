/*
 * Puts the whole service together: the store and what stands on it go into one platform object,
 * which the areas of the HTTP interface are built from. A start has a fixed order: take the data
 * folder, open the store, complete the platform, build the routes, go over the stored records,
 * start the clock. A request passes the origin and host checks and identification before it
 * reaches the area that its path names, and what an area throws becomes an answer in one place.
 * The caller gets the platform and the means to listen and to close.
 */
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { compress } from 'hono/compress';
import { cors } from 'hono/cors';
import { HTTPException } from 'hono/http-exception';
import { Answers } from './answers/answers.ts';
import { cleanSharedChats } from './answers/chats.ts';
import { Usage } from './answers/usage.ts';
import { classAssignments } from './areas/assignments.ts';
import { assistants } from './areas/assistants.ts';
import { classrooms } from './areas/classrooms.ts';
import { cloud } from './areas/cloud.ts';
import { collections } from './areas/collections.ts';
import { control } from './areas/control.ts';
import { conversations } from './areas/conversations.ts';
import { education } from './areas/education.ts';
import { exams } from './areas/exams.ts';
import { extraction } from './areas/extraction.ts';
import { family } from './areas/family.ts';
import { feedback } from './areas/feedback.ts';
import { identity } from './areas/identity.ts';
import { runtime } from './areas/inference.ts';
import { insights } from './areas/insights.ts';
import { invitations } from './areas/invitations.ts';
import { jobs } from './areas/jobs.ts';
import { library } from './areas/library.ts';
import { me } from './areas/me.ts';
import { moments } from './areas/moments.ts';
import { notebooks, reviews } from './areas/notebooks.ts';
import { engagement, learningNotices, notifications } from './areas/notifications.ts';
import { people } from './areas/people.ts';
import { phoneAuth } from './areas/phoneAuth.ts';
import { projects } from './areas/projects.ts';
import { resources } from './areas/resources.ts';
import { runtimeSettings } from './areas/runtimeSettings.ts';
import { search } from './areas/search.ts';
import { speech } from './areas/speech.ts';
import { study } from './areas/study.ts';
import { system } from './areas/system.ts';
import { utilities } from './areas/utilities.ts';
import { cleanUp, noteLeftFiles } from './base/cleaning.ts';
import { Codes } from './base/codes.ts';
import { Contents } from './base/contents.ts';
import { isFullDisk, takeFolder } from './base/folder.ts';
import { Guesses } from './base/guesses.ts';
import { answersTo, originsOf } from './base/hosts.ts';
import { speaksChinese, type Visit } from './base/http.ts';
import { Mail } from './base/mail.ts';
import { Newcomers } from './base/newcomers.ts';
import { receipts } from './base/receipts.ts';
import { identify } from './base/sessions.ts';
import { Store } from './base/store.ts';
import { inTurn } from './base/turns.ts';
import { Vault } from './base/vault.ts';
import { client } from './client.ts';
import * as example from './example/notes.ts';
import { handInLatePapers, renewFullMarks } from './learning/examAttempts.ts';
import { renewKeys } from './learning/mistakes.ts';
import { forgetLate } from './leaving.ts';
import { accessOf } from './people/access.ts';
import type { Options, Platform } from './platform.ts';
import { announceNotices, Realtime } from './realtime.ts';
import { openCollections, type Person } from './records.ts';
import { dateArchives } from './school/classroomLogs.ts';
import { moveInvited } from './school/invitations.ts';
import { moveGraduates } from './school/members.ts';
import { PUBLISHED_PASSWORD } from './seeds/people.ts';
import { seed } from './seeds/seed.ts';
import { Settings } from './settings.ts';

const MINUTE = 60_000;
const DAY = 1440 * MINUTE;

/** The whole service, not listening yet. Without a data folder it lives in memory. */
export async function createService(given: Partial<Options> = {}) {
  const options: Options = {
    control: false,
    demoPassword: PUBLISHED_PASSWORD,
    pace: 24,
    announce: () => {},
    ...given,
  };
  // The folder is taken before the database in it is opened. Without a folder there is nothing to
  // take, and the lock stays empty for `close` to skip.
  const lock = options.data && takeFolder(options.data);

  const store = new Store(options.data && join(options.data, 'tarnis.db'));
  const records = openCollections(store);
  const settings = new Settings(records.settingGroups);
  const vault = new Vault(options.data);
  // The cast hides that realtime, answers and usage are still missing. They are set below on this
  // same object, so a constructor may keep the platform but must not read these three before then.
  const platform = {
    options,
    store,
    ...records,
    settings,
    codes: new Codes(),
    guesses: new Guesses(),
    newcomers: new Newcomers(),
    vault,
    mail: new Mail(settings, vault, options.announce),
    contents: new Contents(store),
  } as Platform;

  // Realtime needs the server and the routes need the platform, so the server comes first and
  // looks `app` up only when a request arrives. Passing `app.fetch` itself would fail here, as
  // `app` has no value yet.
  const server = createAdaptorServer({ fetch: (...call) => app.fetch(...call) }) as Server;
  // Browsers and proxies reuse their connections; one that closes under a request reads as a lost network.
  server.keepAliveTimeout = 65_000;
  // Node would cut off after five minutes what still arrives. How long nothing may come, `bodyOf` and `formOf` say.
  server.requestTimeout = 0;
  platform.realtime = new Realtime(server, platform);
  announceNotices(platform);
  platform.answers = new Answers(platform);
  // Usage listens for changed chats from here on. What the steps below change needs no note,
  // because its first reading takes all chats anyway.
  platform.usage = new Usage(platform);
  const app = routes(platform);
  while (store.takeBack());
  if (!platform.people.count()) await seed(platform);
  // These run at each start and not once per store, so a step added here has to bear records that
  // it has already treated.
  moveInvited(platform);
  moveGraduates(platform);
  dateArchives(platform);
  cleanSharedChats(platform);
  renewKeys(platform);
  renewFullMarks(platform);
  noteLeftFiles(platform);
  // Zero lies more than a day back, so the first tick, one minute after the start, cleans up. The
  // time is kept in memory only, so a restart cleans again.
  let cleaned = 0;
  // Late papers are looked for each minute, cleaning is due once a day. An error in the first
  // skips the cleaning of that tick, which is tried again a minute later. Without the catch the
  // error would leave the timer and could end the process.
  const clock = setInterval(() => {
    try {
      handInLatePapers(platform);
      if (Date.now() - cleaned < DAY) return;
      cleaned = Date.now();
      // Nobody awaits this promise, so the surrounding catch does not see its failure. Once the
      // database has been closed, a failure is to be expected and stays unreported.
      cleanUp(platform).catch((error) => store.database.isOpen && console.error(error));
    } catch (error) {
      console.error(error);
    }
  }, MINUTE);

  return {
    platform,
    /** Starts listening on loopback and answers the address; port 0 takes any free one. Developers have 127.0.0.1. */
    async listen(port = 0) {
      await new Promise<void>((resolve, reject) => {
        server.once('error', reject);
        server.listen(port, '127.0.0.1', resolve);
      });
      return `http://localhost:${(server.address() as AddressInfo).port}`;
    },
    // The clock stops first so that no new tick meets a closed database, and the folder is given
    // up last, after the database has let go of its file. Realtime begins to close before the
    // connections are cut but is awaited only afterwards, as waiting first could last as long as a
    // browser stays connected.
    async close() {
      clearInterval(clock);
      platform.answers.stopAll();
      // Browsers keep theirs for a minute, and the server waits for all of them.
      const closing = platform.realtime.close();
      server.closeAllConnections();
      await closing;
      store.database.close();
      if (lock) lock.close();
    },
  };
}

function routes(platform: Platform) {
  const mayHoldKey = (person: Person) =>
    accessOf(platform, person).capabilities.personal_api_tokens;
  const app = new Hono<Visit>({ strict: false });
  // Browsers ask no more than every two hours whether a page may call.
  app.use(cors({ origin: originsOf(platform.options), credentials: true, maxAge: 7200 }));
  app.use(async (c, next) => {
    const host = c.req.header('host');
    if (answersTo(host, platform.options.hosts)) return next();
    return c.text(`Tarnis does not answer to ${host}. TARNIS_HOSTS can name further hosts.`, 421);
  });
  app.use('/tarnis/*', compress(), identify(platform, mayHoldKey), forgetLate(platform));
  app.use('/tarnis/*', inTurn(), receipts(platform));
  app.route('/tarnis/system/v1', system(platform));
  app.route('/tarnis/inference/runtime', runtime(platform));
  app.route('/tarnis/inference/cloud', cloud(platform));

  // Shares its router with `app`, so what is added here is served by `app` under the longer path:
  // `/people` becomes `/tarnis/platform/v2/people`.
  const api = app.basePath('/tarnis/platform/v2');
  api.route('/identity', identity(platform));
  api.route('/phone-auth', phoneAuth(platform));
  // Hono tries handlers in the order they were added. Ahead of `/people`, this keeps a route there
  // with a parameter from taking `me` for an id.
  api.route('/people/me', me(platform));
  api.route('/people', people(platform));
  api.route('/conversations', conversations(platform));
  api.route('/collections', collections(platform));
  api.route('/jobs', jobs(platform));
  api.route('/assistants', assistants(platform));
  api.route('/resources', resources(platform));
  api.route('/library', library(platform));
  api.route('/portfolios', projects(platform));
  api.route('/corrections/teacher', feedback(platform));
  api.route('/corrections', extraction(platform));
  api.route('/corrections', notebooks(platform));
  api.route('/learning/wrongbook', reviews(platform));
  api.route('/runtime-settings', runtimeSettings(platform));
  api.route('/insights', insights(platform));
  api.route('/search', search(platform));
  api.route('/learning/exams', exams(platform));
  api.route('/learning/notifications', learningNotices(platform));
  api.route('/learning/moments', moments(platform));
  // Tried before the narrower `/learning` paths below, so a wide pattern added to it would catch
  // their requests too.
  api.route('/learning', study(platform));
  api.route('/learning/classrooms', classrooms(platform));
  api.route('/learning/assignments', classAssignments(platform));
  api.route('/learning/family', family(platform));
  api.route('/learning/invitations', invitations(platform));
  api.route('/learning', education(platform));
  api.route('/engagement', engagement(platform));
  api.route('/notifications', notifications(platform));
  api.route('/speech', speech());
  api.route('/utilities', utilities(platform));

  if (platform.options.control) {
    app.route('/tarnis/control', control(platform));
    api.route('/notes', example.notes({ notes: example.openNotes(platform.store) }));
  }

  // Takes what no area above has answered, with any method, so a program gets JSON and nothing
  // from the client. Without the control option, calls to `/tarnis/control/` end here as well.
  app.all('/tarnis/:api{platform|system|inference|control}/*', (c) =>
    c.json(
      { detail: speaksChinese(c) ? '这个功能还没有开放。' : 'This feature is not open yet.' },
      404,
    ),
  );
  if (platform.options.client) app.route('/', client(platform.options.client));

  // The cases go from meant to unexpected: a refusal is answered in its own words, a broken-off
  // request gets an empty 400, and only what is left is logged, then told as a full disk or a
  // plain 500.
  app.onError((error, c) => {
    // Whoever refuses has found words for the person; what the service never meant to say has none.
    const told = (text: string) => ({ detail: text, display_text: text });
    if (error instanceof HTTPException) {
      // Whoever follows a link to a file that is gone has a page before them, and no program.
      if (c.req.header('sec-fetch-dest') === 'document') return c.text(error.message, error.status);
      return c.json(told(error.message), error.status);
    }
    // Who has gone meanwhile reads no answer.
    if (c.req.raw.signal.aborted) return c.body(null, 400);
    console.error(error);
    if (isFullDisk(error)) {
      const full = speaksChinese(c)
        ? '磁盘已满，这次没有保存。请联系管理员清理空间。'
        : 'The disk is full, so nothing was saved. Ask an administrator to make room.';
      return c.json(told(full), 507);
    }
    return c.json({ detail: 'Internal error (500)' }, 500);
  });
  return app;
}
