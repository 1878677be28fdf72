import { listed } from '#rules/phrases'

/** So many people use these that a trap in one of them would be known by tomorrow. */
const known = {
  node: listed(
    `@anthropic-ai/sdk, @google/genai, @google/generative-ai, @hapi/hapi, @mui/material, @prisma/client, @supabase/supabase-js, @tanstack/react-query,
    @types/node, @types/react, @types/react-dom, @vitejs/plugin-react, @vitejs/plugin-vue, @whiskeysockets/baileys, ajv, alpinejs, angular, archiver,
    autoprefixer, axios, bcrypt, bcryptjs, better-sqlite3, body-parser, bootstrap, bull, cannon-es, canvas, chalk, chart.js, cheerio, chokidar, cli-table3,
    clsx, commander, compression, connect-redis, cookie-parser, cors, cron, cross-env, csv-parse, csv-parser, csv-stringify, csurf, d3, date-fns, dayjs, discord.js,
    docx, dompurify, dotenv, drizzle-orm, ejs, electron, esbuild, eslint, exceljs, execa, express, express-rate-limit, express-session,
    express-validator, fast-xml-parser, fastify, fflate, firebase, firebase-admin, form-data, framer-motion, fs-extra, glob, googleapis, got, grammy, graphql,
    gray-matter, handlebars, helmet, hono, html2canvas, iconv-lite, imapflow, immer, inquirer, ioredis, jest, jquery, js-yaml, jsdom, jsonwebtoken, jspdf, jszip,
    katex, knex, koa, leaflet, lit, lodash, lowdb, lucide-react, luxon, mailparser, markdown-it, marked, mathjs, matter-js, mime-types, minimist, mocha, moment,
    mongodb, mongoose, morgan, multer, mysql2, nanoid, next, node-cron, node-fetch, node-notifier, node-schedule, node-telegram-bot-api, nodemailer, nodemon,
    nuxt, openai, ora, p-limit, papaparse, passport, passport-local, pdf-lib, pdf-parse, pdfkit, pdfjs-dist, pg, phaser, pino, pixi.js, playwright, postcss,
    preact, prettier, prisma, prompts, puppeteer, puppeteer-core, qrcode, qrcode-terminal, react, react-dom, react-router, react-router-dom, recharts, redis,
    rxjs, sass, semver, sequelize, serve, sharp, socket.io, socket.io-client, solid-js, sqlite3, stripe, supertest, svelte, tailwindcss, telegraf,
    tesseract.js, three, tone, ts-node, tsx, twilio, typescript, undici, uuid, validator, vite, vitest, vue, vue-router, pinia, web-push, webpack, whatsapp-web.js,
    winston, ws, xlsx, xml2js, yaml, yargs, zod, zustand, @sveltejs/vite-plugin-svelte, @tailwindcss/vite, @slack/bolt, rss-parser, ical-generator, node-ical`,
  ),
  python: listed(
    `aiofiles, aiogram, aiohttp, aiosqlite, alembic, anthropic, apscheduler, arrow, asyncpg, attrs, babel, bcrypt, beautifulsoup4, black, bleach, boto3, bottle,
    celery, chardet, click, colorama, cryptography, customtkinter, dash, dateparser, discord.py, django, django-cors-headers, djangorestframework, dnspython,
    docx2txt, email-validator, faker, fastapi, feedparser, flask, flask-cors, flask-login, flask-sqlalchemy, flask-wtf, fpdf, fpdf2, geopy, google-api-python-client,
    google-auth, google-auth-oauthlib, google-genai, google-generativeai, gspread, gunicorn, httpx, humanize, icalendar, imageio, jinja2, joblib, jsonschema,
    keyboard, keyring, langchain, loguru, lxml, markdown, matplotlib, mutagen, mypy, mysql-connector-python, networkx, nltk, numpy, openai, opencv-python, openpyxl,
    orjson, pandas, paramiko, passlib, pdfplumber, peewee, pendulum, pillow, playwright, plotly, plyer, polars, prettytable, psutil, psycopg, psycopg2, psycopg2-binary,
    pyautogui, pydantic, pydantic-settings, pydub, pygame, pyinstaller, pyjwt, pymongo, pymupdf, pymysql, pynput, pypdf, pypdf2, pyperclip, pyqt5, pyqt6, pyserial,
    pyside6, pytesseract, pytest, pytest-asyncio, pytest-cov, python-dateutil, python-docx, python-dotenv, python-multipart, python-pptx, python-slugify,
    python-telegram-bot, pyttsx3, pytz, pyyaml, qrcode, rapidfuzz, redis, regex, reportlab, requests, requests-oauthlib, rich, ruff, schedule, scikit-learn, scipy,
    scrapy, seaborn, selenium, sentence-transformers, setuptools, simplejson, slack-sdk, speechrecognition, sqlalchemy, starlette, streamlit, stripe, sympy, tabulate,
    tenacity, tensorflow, textual, toml, torch, torchvision, tornado, tqdm, transformers, tweepy, twilio, typer, typing-extensions, tzdata, tzlocal, ujson, urllib3,
    uvicorn, watchdog, websocket-client, websockets, werkzeug, wheel, wtforms, xlrd, xlsxwriter, xmltodict, yfinance, yt-dlp, zstandard`,
  ),
}

/** By the name alone: "Flask[async]>=3" is Flask. */
export const isKnownPackage = (name: string, language: keyof typeof known): boolean =>
  known[language].includes(name.toLowerCase().replaceAll('_', '-'))
