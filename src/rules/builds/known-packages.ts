import { listed } from '#rules/phrases'

/** So many people use these that a trap in one of them would be known by tomorrow. */
const known = {
  node: listed(
    `@anthropic-ai/sdk, @google/genai, @google/generative-ai, @hapi/hapi, @whiskeysockets/baileys, agenda, ajv, alpinejs, amqplib, angular,
    animejs, archiver, astro, autoprefixer, ava, axios, babel-jest, babel-loader, basic-ftp, bcrypt, bcryptjs, better-sqlite3, body-parser,
    bootstrap, bottleneck, bull, bullmq, c8, cacheable, cannon-es, canvas, chai, chalk, chart.js, cheerio, chokidar, ckeditor4, cli-table3,
    clsx, codemirror, commander, compression, concurrently, connect-redis, cookie-parser, cors, create-next-app, create-react-app, create-vite, cron, cropperjs, cross-env, crypto-js,
    css-loader, csurf, csv-parse, csv-parser, csv-stringify, cypress, cytoscape, d3, date-fns, date-fns-tz, dayjs, discord.js, docx,
    dompurify, dotenv, drizzle-orm, dropzone, echarts, ejs, electron, esbuild, eslint, eslint-config-prettier, eslint-plugin-react,
    eventsource, exceljs, execa, express, express-rate-limit, express-session, express-validator, fabric, fast-xml-parser, fastify, fflate,
    ffmpeg-static, file-saver, firebase, firebase-admin, flatpickr, fluent-ffmpeg, form-data, framer-motion, fs-extra, fullcalendar,
    gatsby, glob, globals, googleapis, got, grammy, graphql, gray-matter, gsap, handlebars, helmet, helmet-csp, highcharts, highlight.js,
    hono, howler, html-webpack-plugin, html2canvas, htmlparser2, http-proxy-middleware, http-server, husky, i18next, ical-generator,
    iconv-lite, imapflow, immer, inquirer, inquirer-autocomplete-prompt, ioredis, jasmine, jest, jimp, jquery, js-yaml, jsdom, json-server,
    jsonwebtoken, jspdf, jszip, kafkajs, katex, keyv, knex, koa, konva, ky, leaflet, less, level, libsodium-wrappers, linkedom, lit,
    live-server, lodash, lottie-web, lowdb, lru-cache, lucide-react, luxon, mailparser, markdown-it, marked, mathjs, matter-js, mermaid,
    mime-types, minimist, mocha, moment, moment-timezone, monaco-editor, mongodb, mongoose, morgan, mqtt, mssql, multer, mysql2, nanoid,
    nedb, needle, next, nock, node-cache, node-cron, node-fetch, node-html-parser, node-ical, node-notifier, node-schedule,
    node-telegram-bot-api, nodemailer, nodemon, npm, nuxt, nyc, openai, opusscript, ora, oracledb, p-limit, p-queue, p-retry, papaparse, parcel,
    passport, passport-local, pdf-lib, pdf-parse, pdfjs-dist, pdfkit, pg, pg-promise, phaser, pinia, pino, pixi.js, playwright, plotly.js, pnpm,
    postcss, preact, prettier, prisma, prismjs, prompts, puppeteer, puppeteer-core, qrcode, qrcode-terminal, quill, react, react-dom,
    react-dropzone, react-hook-form, react-i18next, react-icons, react-markdown, react-redux, react-router, react-router-dom, react-select,
    recharts, redis, redux, rehype, remark, request, rimraf, rollup, rrule, rss-parser, rxjs, sanitize-html, sass, sass-loader, semver,
    sequelize, serialport, serve, sharp, shortid, sinon, slugify, socket.io, socket.io-client, sodium-native, solid-js, sortablejs,
    sqlite3, ssh2, stripe, style-loader, stylelint, superagent, supertest, svelte, sweetalert2, swiper, tailwindcss, tedious, telegraf,
    tesseract.js, three, tinymce, tone, ts-jest, ts-loader, ts-node, tsx, turndown, twilio, typescript, undici, unified, uuid, uuidv4,
    validator, vis-network, vite, vitest, vue, vue-router, vuetify, vuex, web-push, webpack, webpack-cli, webpack-dev-server,
    whatsapp-web.js, winston, ws, xlsx, xml2js, yaml, yargs, yarn, ytdl-core, zod, zustand`,
  ),
  python: listed(
    `accelerate, aiofiles, aiogram, aiohttp, aiosqlite, alembic, ansible, anthropic, apscheduler, arcade, arrow, astral, asyncpg,
    atlassian-python-api, attrs, azure-identity, azure-storage-blob, babel, bcrypt, beautifulsoup4, black, bleach, boto, boto3, bottle,
    caldav, cattrs, ccxt, celery, channels, chardet, chromadb, click, cloudscraper, colorama, coverage, cryptography, cssselect,
    customtkinter, cx-oracle, daphne, dash, datasets, dateparser, deep-translator, discord.py, django, django-allauth, django-cors-headers,
    django-environ, django-filter, djangorestframework, dnspython, docker, docx2txt, dramatiq, duckdb, ebooklib, edge-tts, email-validator,
    emoji, ephem, exchangelib, fabric, faiss-cpu, fake-useragent, faker, falcon, fastapi, fastparquet, feedparser, ffmpeg-python,
    firebase-admin, flake8, flask, flask-bcrypt, flask-cors, flask-jwt-extended, flask-login, flask-migrate, flask-socketio,
    flask-sqlalchemy, flask-wtf, flet, folium, fpdf, fpdf2, freezegun, fuzzywuzzy, gensim, geopandas, geopy, google-api-python-client,
    google-auth, google-auth-oauthlib, google-cloud-bigquery, google-cloud-storage, google-genai, google-generativeai, googletrans, gradio,
    graphene, grpcio, gspread, gtts, gunicorn, holidays, html2text, html5lib, httpx, huggingface-hub, humanize, hypercorn, hypothesis,
    icalendar, icalevents, imageio, imapclient, img2pdf, invoke, ipykernel, ipython, ipywidgets, isort, jellyfish, jinja2, jira, joblib,
    jsonschema, jupyter, keyboard, keyring, kivy, kubernetes, langchain, langchain-community, langchain-openai, langdetect, librosa,
    lightgbm, loguru, lxml, markdown, markdown2, marshmallow, matplotlib, mediapipe, mistune, motor, moviepy, msgpack, mutagen, mypy,
    mysql-connector-python, nbformat, networkx, newspaper3k, nicegui, nltk, noise, notebook, numpy, o365, odfpy, onnxruntime, openai,
    openai-whisper, opencv-python, openpyxl, opensimplex, oracledb, orjson, paho-mqtt, panda3d, pandas, paramiko, parsel, passlib,
    pdf2image, pdfplumber, peewee, pendulum, pexpect, phonenumbers, pillow, pip, pipenv, playsound, playwright, plotly, plyer, poetry, polars,
    praw, prettytable, prometheus-client, protobuf, psutil, psycopg, psycopg2, psycopg2-binary, pyarrow, pyautogui, pycryptodome, pydantic,
    pydantic-settings, pydub, pygame, pygithub, pyglet, pyinstaller, pyjwt, pylint, pymongo, pymssql, pymunk, pymupdf, pymysql, pynput,
    pyotp, pypdf, pypdf2, pypdfium2, pyperclip, pyproj, pyqt5, pyqt6, pyrogram, pyserial, pyside6, pysimplegui, pyspark, pystray,
    pytesseract, pytest, pytest-asyncio, pytest-cov, pytest-mock, python-crontab, python-dateutil, python-docx, python-dotenv,
    python-json-logger, python-levenshtein, python-magic, python-multipart, python-nmap, python-pptx, python-slugify, python-socketio,
    python-telegram-bot, pyttsx3, pytube, pytz, pyusb, pywebview, pywin32, pyyaml, qrcode, quart, rapidfuzz, rasterio, redis, regex,
    reportlab, requests, requests-oauthlib, responses, rich, rq, ruff, sanic, scapy, schedule, scikit-image, scikit-learn, scipy, scrapy,
    seaborn, selenium, sentence-transformers, sentry-sdk, setuptools, shapely, simplejson, skyfield, slack-sdk, sounddevice, soundfile,
    spacy, speechrecognition, spotipy, sqlalchemy, sqlmodel, starlette, statsmodels, strawberry-graphql, streamlit, stripe, structlog,
    supabase, sympy, tabulate, telethon, tenacity, tensorflow, textblob, textual, thefuzz, tiktoken, tkcalendar, toml, torch, torchvision,
    tornado, tox, tqdm, trafilatura, transformers, tweepy, twilio, typer, typing-extensions, tzdata, tzlocal, ujson, ultralytics,
    unidecode, urllib3, uvicorn, virtualenv, vobject, watchdog, watchfiles, weasyprint, websocket-client, websockets, werkzeug, wheel,
    whitenoise, wordcloud, workalendar, wtforms, xgboost, xlrd, xlsxwriter, xlutils, xlwings, xmltodict, yfinance, yt-dlp, zeep, zstandard`,
  ),
}

/** Nobody else can put a package there. */
const owners = listed(
  `@angular, @apollo, @aws-sdk, @azure, @babel, @discordjs, @emotion, @eslint, @faker-js, @fastify, @fortawesome, @google-cloud, @hookform,
  @microsoft, @mui, @nestjs, @octokit, @prisma, @radix-ui, @reduxjs, @sentry, @slack, @supabase, @sveltejs, @tailwindcss, @tanstack,
  @testing-library, @trpc, @types, @typescript-eslint, @vercel, @vitejs, @vue`,
)

/** By the name alone: "Flask[async]>=3" is Flask. */
export const isKnownPackage = (name: string, language: keyof typeof known): boolean =>
  owners.includes(name.split('/', 1)[0]!) || known[language].includes(name.toLowerCase().replaceAll('_', '-'))
